import { readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { PassThrough } from 'node:stream'
import { flushFile } from '@main/files/whole-file'
import { formatArgs } from '@main/media/film'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { createLogger } from '@node/log'
import { COPY_EVENLY } from '@node/processes/even-sound'
import { renameWithRetry } from '@node/rename-with-retry'
import { SECOND, type Seconds } from '@shared/time/durations'
import { waitForFinish } from './finish'
import { getSessionsFolder } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** As `makeSeekable` has it, which after a crash begins the file anew. */
const COPY_ENDING = '.part'

/** An ffmpeg that is this far behind would fill the memory. */
const MAX_WAITING_BYTES = 64 * 1024 * 1024
const MAX_END_MS = 10 * SECOND

/**
 * A recorder's file does not say how long it is or where to seek. ffmpeg writes one that does beside it, while it is
 * still recorded: after Stop, a recording of hours would take long to copy. Without this copy the file is made so later.
 */
export class SeekableCopy {
  readonly #input = new PassThrough()
  readonly #cancelling = new AbortController()
  readonly #copying: Promise<boolean>
  #seconds: Seconds = 0

  /** `streams` are those to copy, such as `v:0`, or `a:0?` for sound that may be missing. */
  constructor(
    private readonly path: string,
    streams: readonly string[],
    /** As `makeSeekable` takes it. */
    readonly videoDelay: Seconds = 0,
  ) {
    this.#copying = this.#copy(streams).then(
      () => true,
      async (error: unknown) => {
        this.#input.destroy()
        await this.#remove()
        if (!this.#cancelling.signal.aborted) log.warn('a recording is made seekable only after its end:', error)
        return false
      },
    )
  }

  write(bytes: Uint8Array): void {
    if (this.#input.destroyed) return
    this.#input.write(bytes)
    if (this.#input.writableLength > MAX_WAITING_BYTES) void this.drop()
  }

  /** Resolves when nothing writes to the copy any more. Never rejects. */
  async close(): Promise<void> {
    this.#input.end()
    const timer = setTimeout(() => this.#cancelling.abort(), MAX_END_MS)
    await this.#copying
    clearTimeout(timer)
  }

  /** Once it is closed: puts the copy in place of the file and returns its length. Null when there is none. */
  async replaceFile(): Promise<Seconds | null> {
    if (!(await this.#copying) || this.#cancelling.signal.aborted || this.#seconds === 0) return null
    try {
      await flushFile(this.#copyPath)
      await renameWithRetry(this.#copyPath, this.path)
      return this.#seconds
    } catch (error) {
      log.warn('the seekable copy of a recording cannot be used:', error)
      await this.#remove()
      return null
    }
  }

  /** Resolves when the disk has its room back. */
  async drop(): Promise<void> {
    this.#cancelling.abort()
    if (await this.#copying) await this.#remove()
  }

  #remove(): Promise<void> {
    return rm(this.#copyPath, { force: true }).catch(() => {})
  }

  get #copyPath(): string {
    return this.path + COPY_ENDING
  }

  #copy(streams: readonly string[]): Promise<void> {
    const maps = streams.flatMap((stream) => ['-map', `0:${stream}`])
    const times = [...COPY_EVENLY, ...(this.videoDelay ? ['-bsf:v', `setts=ts=TS+${this.videoDelay}/TB`] : [])]
    const output = ['-c', 'copy', ...times, ...formatArgs(this.path), this.#copyPath]
    return runFfmpeg(['-y', '-i', 'pipe:0', ...maps, ...output], {
      input: this.#input,
      timeoutMs: null,
      graceMs: 0,
      signal: this.#cancelling.signal,
      onProgress: (seconds) => {
        this.#seconds = seconds
      },
    })
  }
}

/** What a crash has left takes as much room as the recordings themselves, which may never be opened. */
export async function removeLeftCopies(isCapturing: (sessionId: string) => boolean): Promise<void> {
  const folder = getSessionsFolder()
  for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
    const sessionId = dirname(name)
    if (!name.endsWith(COPY_ENDING) || isCapturing(sessionId)) continue
    await waitForFinish(sessionId)
    await rm(join(folder, name), { force: true })
  }
}
