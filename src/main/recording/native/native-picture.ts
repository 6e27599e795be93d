import { basename, join } from 'node:path'
import { writeWholeFile } from '@main/files/whole-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { PICTURE_PARTS_FILE } from '../screen/session-files'
import type { FfmpegScreenCapture } from './ffmpeg-screen-capture'

const log = createLogger('ScreenRecordingManager')

interface Part {
  fileName: string
  /** On the clock of the sound. */
  startsAt: Seconds
}

/** The picture of one recording. ffmpeg cannot pause, so each stretch between two pauses gets a file of its own. */
export class NativePicture {
  videoPath: string
  readonly #parts: Part[] = []
  #capture: FfmpegScreenCapture | null = null
  /** A stretch that is still beginning must not outlast the pause or the stop after it. */
  #lastStep: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly folder: string,
    private readonly begin: (outputPath: string) => Promise<FfmpegScreenCapture>,
  ) {
    this.videoPath = this.#pathOfPart(1)
  }

  /** When the part that records now took its first picture. */
  get startedAt(): Milliseconds {
    return this.#capture?.startedAt ?? 0
  }

  /** How much of the sound was recorded before there was a picture. */
  get audioLead(): Seconds {
    return this.#parts[0]?.startsAt ?? 0
  }

  /** Rejects when there is no picture. The sound would have begun at `audioStartedAt`, had it never been paused. */
  record(audioStartedAt: Milliseconds): Promise<void> {
    return this.#step(async () => {
      const path = this.#pathOfPart(this.#parts.length + 1)
      this.#capture = await this.begin(path)
      this.#parts.push({ fileName: basename(path), startsAt: (this.#capture.startedAt - audioStartedAt) / SECOND })
      if (this.#parts.length > 1) await this.#writeList()
    })
  }

  pause(): Promise<void> {
    return this.stop().catch((error: unknown) => log.warn('a part of the picture is missing:', errorMessage(error)))
  }

  stop(): Promise<void> {
    return this.#step(async () => {
      const capture = this.#capture
      this.#capture = null
      await capture?.stop()
    })
  }

  #step<Result>(run: () => Promise<Result>): Promise<Result> {
    const step = this.#lastStep.then(run)
    this.#lastStep = step.catch(() => {})
    return step
  }

  #pathOfPart(number: number): string {
    return join(this.folder, `recording-native${number > 1 ? `-${number}` : ''}.mp4`)
  }

  /** Each part ends where the next one begins, so that the picture stays with the sound. */
  async #writeList(): Promise<void> {
    const lines = this.#parts.flatMap(({ fileName, startsAt }, index) => {
      const next = this.#parts[index + 1]
      const length = next && (next.startsAt - startsAt).toFixed(3)
      return [`file ${fileName}`, ...(length ? [`outpoint ${length}`, `duration ${length}`] : [])]
    })
    const path = join(this.folder, PICTURE_PARTS_FILE)
    await writeWholeFile(path, ['ffconcat version 1.0', ...lines, ''].join('\n'))
    this.videoPath = path
  }
}
