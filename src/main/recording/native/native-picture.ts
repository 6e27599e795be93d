import { basename, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { writeWholeFile } from '@main/files/whole-file'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { PICTURE_PARTS_FILE } from '../screen/session-files'
import type { FfmpegScreenCapture } from './ffmpeg-screen-capture'

const log = createLogger('ScreenRecordingManager')

const RETRY_MS: Milliseconds = 2 * SECOND
const MAX_RETRY_MS: Milliseconds = 10 * SECOND
const FIRST_FRAME_TIMEOUT_MS: Milliseconds = 10 * SECOND

interface Part {
  fileName: string
  /** On the clock of the sound. */
  startsAt: Seconds
}

interface PictureEvents {
  /** `videoPath` or `audioLead` has changed. */
  onMoved?(): void
  /** There is no picture for a while. */
  onLost?(): void
}

/** The picture of one recording. ffmpeg cannot pause, so each stretch between two pauses gets a file of its own. */
export class NativePicture {
  videoPath: string
  #parts: Part[] = []
  #lastNumber = 0
  #capture: FfmpegScreenCapture | null = null
  #soundStartedAt: Milliseconds = 0
  /** A stretch that is still beginning must not outlast the pause or the stop after it. */
  #lastStep: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly folder: string,
    private readonly begin: (outputPath: string) => Promise<FfmpegScreenCapture>,
    private readonly events: PictureEvents = {},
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

  /** Rejects when there is no picture. The sound would have begun at `soundStartedAt`, had it never been paused. */
  record(soundStartedAt: Milliseconds): Promise<void> {
    const steadyStart = toSteadyTime(soundStartedAt)
    return this.#step(() => {
      this.#soundStartedAt = steadyStart
      return this.#beginPart()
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

  async #beginPart(): Promise<void> {
    const path = this.#pathOfPart(++this.#lastNumber)
    const capture = await this.begin(path)
    if (this.#parts.length > 0 && !(await capture.waitForFirstFrame(FIRST_FRAME_TIMEOUT_MS))) {
      await capture.abort('it gives no frames')
      throw new AppError('CAPTURE_FAILED', capture.failure)
    }
    this.#capture = capture
    void capture.lost.then(() => this.#replace(capture))
    const startsAt = (toSteadyTime(capture.startedAt) - this.#soundStartedAt) / SECOND
    // A part that began only after the pause was asked for has no sound beside it.
    this.#parts = this.#parts.filter((part) => part.startsAt < startsAt)
    this.#parts.push({ fileName: basename(path), startsAt })
    if (this.#lastNumber > 1) await this.#writeList()
  }

  /** Windows ends every capture while it is locked or asks for an administrator, and then allows a new one. */
  async #replace(lost: FfmpegScreenCapture): Promise<void> {
    // Nothing behind an empty part would be in the film.
    if (!(await lost.waitForFirstFrame(0))) this.#parts.pop()
    for (let attempt = 0; this.#capture === lost; attempt++) {
      if (attempt === 1) this.events.onLost?.()
      await delay(Math.min(attempt * RETRY_MS, MAX_RETRY_MS), null, { ref: false })
      await this.#step(async () => {
        if (this.#capture === lost) await this.#beginPart()
      }).catch((error: unknown) => log.warn('there is no picture yet:', errorMessage(error)))
    }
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
    this.events.onMoved?.()
  }
}

/** For a time just past. The computer's clock may be set before the next part begins. */
function toSteadyTime(epochMs: Milliseconds): Milliseconds {
  return performance.now() - (Date.now() - epochMs)
}
