import { PCM_SAMPLE_RATE } from '@renderer/lib/audio/capture-graph'
import { desktop } from '@renderer/lib/desktop'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'

/** The page's side of the WAV file that the main process writes. Its failures never end a recording. */
export class WavBackup {
  /** False when the file could not be created. Never rejects. Frames need not wait for it. */
  readonly opened: Promise<boolean>
  #isOpen = true

  constructor(
    sessionId: string,
    private readonly logTag: string,
  ) {
    this.opened = this.#open(sessionId)
  }

  write(frame: Int16Array): void {
    if (!this.#isOpen) return
    // The main process reports a backup that has stopped growing.
    desktop.audio.writeChunk(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength)).catch(() => {})
  }

  /** Never rejects: recovery repairs a file that was not finished. */
  async finalize(): Promise<void> {
    if (!this.#isOpen) return
    this.#isOpen = false
    await desktop.audio.finalizeWriter().catch((error: unknown) => {
      console.warn(`${this.logTag} could not finish the WAV backup:`, error)
    })
  }

  async #open(sessionId: string): Promise<boolean> {
    try {
      await desktop.audio.startWriter(sessionId, PCM_SAMPLE_RATE)
      return true
    } catch (error) {
      this.#isOpen = false
      console.warn(`${this.logTag} could not start the WAV backup; recording without it:`, error)
      recordingBreadcrumb('wav_writer_start_failed', { sessionId, error: errorMessage(error) }, 'warning')
      return false
    }
  }
}
