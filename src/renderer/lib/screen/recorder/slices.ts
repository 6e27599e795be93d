import { SECOND } from '@shared/time/durations'

const SLICE_MS = SECOND

/**
 * One file in the main process that this page fills slice by slice. Slices are read and sent strictly one after the
 * other: read at the same time they can overtake one another, and that spoils the file.
 */
export class SlicedFile {
  pendingChunks = 0
  pendingBytes = 0
  #recorder: MediaRecorder | null = null
  #hasStopped = true
  #lastSent: Promise<void> = Promise.resolve()

  constructor(
    private readonly name: 'video' | 'audio',
    private readonly send: (bytes: Uint8Array<ArrayBuffer>) => void,
    private readonly onError: (error: unknown) => void,
  ) {}

  /** False while a last slice may still come. */
  get hasStopped(): boolean {
    return this.#hasStopped
  }

  record(stream: MediaStream, options: MediaRecorderOptions): void {
    const recorder = new MediaRecorder(stream, options)
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) this.#push(data)
    }
    recorder.onerror = ({ error }) => this.onError(error)
    recorder.onstop = () => {
      this.#hasStopped = true
    }
    recorder.start(SLICE_MS)
    this.#recorder = recorder
    this.#hasStopped = false
  }

  pause(): void {
    if (this.#recorder?.state === 'recording') this.#recorder.pause()
  }

  resume(): void {
    if (this.#recorder?.state === 'paused') this.#recorder.resume()
  }

  stop(): void {
    if (this.#recorder?.state !== 'inactive') this.#recorder?.stop()
  }

  #push(slice: Blob): void {
    this.pendingChunks++
    this.pendingBytes += slice.size
    this.#lastSent = this.#lastSent.then(() => this.#handOver(slice))
  }

  async #handOver(slice: Blob): Promise<void> {
    try {
      this.send(new Uint8Array(await slice.arrayBuffer()))
    } catch (error) {
      console.error(`[ScreenRecorder] Failed to send ${this.name} chunk:`, error)
    }
    this.pendingChunks--
    this.pendingBytes -= slice.size
  }
}
