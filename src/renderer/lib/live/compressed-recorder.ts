import { type Milliseconds, SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'

const TYPES = ['audio/webm;codecs=opus', 'audio/webm']
const SLICE_MS = 5 * SECOND
const STOP_LIMIT_MS = 5 * SECOND
/** More than a busy computer is late. */
const LONGEST_GAP_MS = 3 * SECOND

export interface CompressedRecorderOptions {
  logTag: string
  onChunk?(chunk: Blob): void
  /** The file ends here, while the recording goes on. */
  onError?(error: { name?: string; message?: string } | undefined): void
}

/** Null where the browser cannot record the stream; the recording then goes on without a compressed file. */
export function startCompressedRecorder(
  stream: MediaStream | null,
  options: CompressedRecorderOptions,
): CompressedRecorder | null {
  const mimeType = TYPES.find((type) => MediaRecorder.isTypeSupported(type))
  if (!stream || !mimeType) {
    console.warn(`${options.logTag} no WebM/Opus MediaRecorder support; audio will not be saved`)
    return null
  }
  try {
    return new CompressedRecorder(new MediaRecorder(stream, { mimeType }), options)
  } catch (error) {
    console.warn(`${options.logTag} MediaRecorder init failed:`, error)
    return null
  }
}

/** Records the file that is saved. Its chunks are blobs, which the browser keeps outside the page's heap. */
export class CompressedRecorder {
  readonly #stopped: Promise<unknown>
  #compressedChunks: Blob[] = []
  #isIncomplete = false
  #ranMs: Milliseconds = 0
  #runsSinceMs = performance.now()

  constructor(
    private readonly recorder: MediaRecorder,
    private readonly options: CompressedRecorderOptions,
  ) {
    recorder.ondataavailable = ({ data }) => {
      if (data.size === 0) return
      this.#compressedChunks.push(data)
      options.onChunk?.(data)
    }
    recorder.onerror = ({ error }) => {
      this.#isIncomplete = true
      console.error(`${options.logTag} MediaRecorder error:`, error)
      options.onError?.(error)
    }
    this.#stopped = new Promise((resolve) => {
      recorder.onstop = resolve
    })
    recorder.start(SLICE_MS)
  }

  get isRecording(): boolean {
    return this.recorder.state === 'recording'
  }

  /** The file lacks its end or has gaps that the recording has not, so the PCM is the only whole copy. */
  get isIncomplete(): boolean {
    return this.#isIncomplete
  }

  pause(): void {
    if (this.recorder.state !== 'recording') return
    this.recorder.pause()
    this.#ranMs += performance.now() - this.#runsSinceMs
  }

  resume(): void {
    if (this.recorder.state !== 'paused') return
    this.recorder.resume()
    this.#runsSinceMs = performance.now()
  }

  /**
   * The file, or null when it is empty. Never rejects; read `isIncomplete` afterwards. `recordedMs` is the length of the
   * PCM: the browser stamps the file's packets with the time, which goes on while the computer sleeps.
   */
  async finalizeRecorder(recordedMs: Milliseconds): Promise<Blob | null> {
    this.pause()
    const gapMs = this.#ranMs - recordedMs
    if (gapMs > LONGEST_GAP_MS) {
      this.#isIncomplete = true
      console.warn(`${this.options.logTag} the compressed file has gaps of ${Math.round(gapMs)} ms`)
    }
    const hasStopped = this.#stop('MediaRecorder.stop threw:') && (await settlesWithin(this.#stopped, STOP_LIMIT_MS))
    if (!hasStopped) this.#isIncomplete = true
    const [first] = this.#compressedChunks
    return first ? new Blob(this.#compressedChunks, { type: first.type || 'audio/webm' }) : null
  }

  discardCompressedRecorder(): void {
    this.recorder.ondataavailable = null
    this.#compressedChunks = []
    this.#stop('MediaRecorder.stop threw on a failed start:')
  }

  #stop(failure: string): boolean {
    try {
      if (this.recorder.state !== 'inactive') this.recorder.stop()
      return true
    } catch (error) {
      console.warn(`${this.options.logTag} ${failure}`, error)
      return false
    }
  }
}
