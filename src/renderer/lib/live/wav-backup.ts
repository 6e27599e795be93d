import { desktop } from '@renderer/lib/desktop'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'

const SAMPLE_RATE = 16_000

/** The page's side of the WAV file that the main process writes. Its failures never end a recording. */
export class WavBackup {
  /** False when the file could not be created. Never rejects. */
  readonly opened: Promise<boolean>
  #state: 'opening' | 'open' | 'closed' = 'opening'
  #waiting: Int16Array[] = []

  constructor(
    sessionId: string,
    private readonly logTag: string,
  ) {
    this.opened = this.#open(sessionId)
  }

  /** Frames that come before the file is open wait for it. */
  write(frame: Int16Array): void {
    if (this.#state === 'opening') this.#waiting.push(frame)
    if (this.#state !== 'open') return
    // The main process reports a backup that has stopped growing.
    desktop.audio.writeChunk(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength)).catch(() => {})
  }

  /** Never rejects: recovery repairs a file that was not finished. */
  async finalize(): Promise<void> {
    await this.opened
    if (this.#state !== 'open') return
    this.#state = 'closed'
    await desktop.audio.finalizeWriter().catch((error: unknown) => {
      console.warn(`${this.logTag} could not finish the WAV backup:`, error)
    })
  }

  async #open(sessionId: string): Promise<boolean> {
    try {
      await desktop.audio.startWriter(sessionId, SAMPLE_RATE)
      this.#state = 'open'
    } catch (error) {
      this.#state = 'closed'
      console.warn(`${this.logTag} could not start the WAV backup; recording without it:`, error)
      recordingBreadcrumb('wav_writer_start_failed', { sessionId, error: errorMessage(error) }, 'warning')
    }
    for (const frame of this.#waiting.splice(0)) this.write(frame)
    return this.#state === 'open'
  }
}
