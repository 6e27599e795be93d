import { PacketTimes } from '@shared/audio/packet-times'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'

const TYPES = ['audio/webm;codecs=opus', 'audio/webm']
const SLICE_MS = 5 * SECOND
const STOP_LIMIT_MS = 5 * SECOND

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

/**
 * Records the file that is saved, in which each word has the time that it has in the PCM. Its chunks are blobs, which the
 * browser keeps outside the page's heap.
 */
export class CompressedRecorder {
  readonly #stopped: Promise<unknown>
  readonly #packetTimes = new PacketTimes()
  #compressedChunks: Blob[] = []
  #kept = Promise.resolve()
  #isIncomplete = false

  constructor(
    private readonly recorder: MediaRecorder,
    private readonly options: CompressedRecorderOptions,
  ) {
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) this.#kept = this.#kept.then(() => this.#keep(data)).catch(this.#onLost)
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

  /** The file lacks a part, so the PCM is the only whole copy. */
  get isIncomplete(): boolean {
    return this.#isIncomplete
  }

  pause(): void {
    if (this.recorder.state === 'recording') this.recorder.pause()
  }

  resume(): void {
    if (this.recorder.state === 'paused') this.recorder.resume()
  }

  /** The file, or null when it is empty. Never rejects; read `isIncomplete` afterwards. */
  async finalizeRecorder(): Promise<Blob | null> {
    const hasStopped = this.#stop('MediaRecorder.stop threw:') && (await settlesWithin(this.#stopped, STOP_LIMIT_MS))
    if (!hasStopped) this.#isIncomplete = true
    await this.#kept
    const [first] = this.#compressedChunks
    return first ? new Blob(this.#compressedChunks, { type: first.type || 'audio/webm' }) : null
  }

  discardCompressedRecorder(): void {
    this.recorder.ondataavailable = null
    this.#compressedChunks = []
    this.#stop('MediaRecorder.stop threw on a failed start:')
  }

  async #keep(data: Blob): Promise<void> {
    const bytes = new Uint8Array(await data.arrayBuffer())
    this.#packetTimes.correct(bytes)
    const chunk = new Blob([bytes], { type: data.type })
    this.#compressedChunks.push(chunk)
    this.options.onChunk?.(chunk)
  }

  readonly #onLost = (error: unknown): void => {
    this.#isIncomplete = true
    console.warn(`${this.options.logTag} a part of the compressed file is lost:`, error)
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
