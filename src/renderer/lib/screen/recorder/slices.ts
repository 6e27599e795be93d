import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { FilmLength } from './film-length'

const SLICE_MS = SECOND
const MAX_ENCODE_MS: Milliseconds = 15 * SECOND
const ASK_EVERY_MS: Milliseconds = 50
/** The next picture is encoded within so many questions, or there is none. */
const EMPTY_ANSWERS = 10
/** A slow computer needs so many for one picture. */
const EMPTY_ANSWERS_AT_END = 3
/** The first picture comes a moment after the start, and the last one a moment before Stop. */
const MISSING_MS: Milliseconds = 300

declare global {
  interface MediaStreamTrack {
    /** Null for a track that is not of a device or a display. */
    readonly stats?: { deliveredFrames?: number } | null
  }
}

/**
 * One file in the main process that this page fills slice by slice. Slices are read and sent strictly one after the
 * other: read at the same time they can overtake one another, and that spoils the file.
 */
export class SlicedFile {
  pendingChunks = 0
  pendingBytes = 0
  /** False while a last slice may still come. */
  hasStopped = true
  /** Something is on its way to the file, or in it. */
  isBegun = false
  onBegun: (() => void) | null = null
  #recorder: MediaRecorder | null = null
  #sliceCount = 0
  readonly #film = new FilmLength()
  #lastSent: Promise<void> = Promise.resolve()
  #held: { slices: Blob[]; onSlice(slices: readonly Blob[]): void } | null = null

  constructor(
    private readonly name: 'video' | 'audio',
    private readonly send: (bytes: Uint8Array<ArrayBuffer>) => void,
    private readonly onError: (error: unknown) => void,
  ) {}

  /** The recorder writes, but whether the file gets it is still open. */
  get isHolding(): boolean {
    return this.#held !== null && this.#held.slices.length > 0
  }

  /** A recorder that runs already is left alone with what it has not given away yet. */
  record(stream: MediaStream, options: MediaRecorderOptions): void {
    this.dropRecorder()
    const recorder = new MediaRecorder(stream, options)
    recorder.ondataavailable = ({ data }) => {
      if (data.size === 0) return
      this.#sliceCount++
      this.#take(data)
    }
    recorder.onerror = ({ error }) => this.onError(error)
    recorder.onstop = () => {
      this.hasStopped = true
    }
    recorder.start(SLICE_MS)
    this.#recorder = recorder
    this.hasStopped = false
  }

  /** What there is so far comes before its slice is full. */
  requestData(): void {
    if (this.#recorder && this.#recorder.state !== 'inactive') this.#recorder.requestData()
  }

  pause(): void {
    if (this.#recorder?.state === 'recording') this.#recorder.pause()
  }

  resume(): void {
    if (this.#recorder?.state === 'paused') this.#recorder.resume()
  }

  /**
   * To be called before `stop`. A recorder that is stopped throws away what it has not encoded yet, on a busy computer seconds
   * of pictures, or all that there is. One that is paused goes on encoding.
   */
  async encodeRest(recordedMs: Milliseconds): Promise<void> {
    this.pause()
    this.releaseHeld()
    const startedAt = performance.now()
    let emptyAnswers = 0
    while (!this.hasStopped && performance.now() - startedAt < MAX_ENCODE_MS) {
      if (emptyAnswers >= EMPTY_ANSWERS_AT_END && this.#film.encodedMs > recordedMs - MISSING_MS) return
      // The first picture takes longest.
      if (emptyAnswers >= EMPTY_ANSWERS && (this.isBegun || !this.#hasPicture)) return
      const before = this.#sliceCount
      this.requestData()
      await delay(ASK_EVERY_MS)
      emptyAnswers = this.#sliceCount > before ? 0 : emptyAnswers + 1
    }
  }

  /** A window that stays minimised gives none at all. */
  get #hasPicture(): boolean {
    const [track] = this.#recorder?.stream.getVideoTracks() ?? []
    return track?.stats?.deliveredFrames !== 0
  }

  stop(): void {
    this.releaseHeld()
    if (this.#recorder && this.#recorder.state !== 'inactive') this.#recorder.stop()
  }

  /** The file ends with what was given away so far. */
  dropRecorder(): void {
    const recorder = this.#recorder
    if (!recorder) return
    recorder.ondataavailable = recorder.onerror = recorder.onstop = null
    this.stop()
    this.#recorder = null
    this.hasStopped = true
  }

  /** Keeps slices in this page until they are released or dropped. */
  hold(onSlice: (slices: readonly Blob[]) => void): void {
    this.#held = { slices: [], onSlice }
  }

  releaseHeld(): void {
    for (const slice of this.#takeHeld()) this.#push(slice)
  }

  dropHeld(): void {
    this.#takeHeld()
  }

  #takeHeld(): Blob[] {
    const slices = this.#held?.slices ?? []
    this.#held = null
    return slices
  }

  #take(slice: Blob): void {
    if (this.#held) {
      this.#held.slices.push(slice)
      this.#held.onSlice(this.#held.slices)
    } else this.#push(slice)
  }

  #push(slice: Blob): void {
    if (!this.isBegun) {
      this.isBegun = true
      this.onBegun?.()
    }
    this.pendingChunks++
    this.pendingBytes += slice.size
    this.#lastSent = this.#lastSent.then(() => this.#handOver(slice))
  }

  async #handOver(slice: Blob): Promise<void> {
    try {
      const bytes = new Uint8Array(await slice.arrayBuffer())
      this.#film.add(bytes)
      this.send(bytes)
    } catch (error) {
      console.error(`[ScreenRecorder] Failed to send ${this.name} chunk:`, error)
    }
    this.pendingChunks--
    this.pendingBytes -= slice.size
  }
}
