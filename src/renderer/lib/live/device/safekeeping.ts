import { desktop } from '@renderer/lib/desktop'
import { registerCurrentSession, unregisterCurrentSession } from '@renderer/lib/recovery/current-sessions'
import type { Unsubscribe } from '@shared/events'
import { announceCapture, type CaptureAnnouncement, finishBeforeQuit } from '../main-state'
import { WavBackup } from '../wav-backup'
import { LOG_TAG } from './log-tag'

interface SafekeepingEvents {
  /** Resolves once the sound is on disk. */
  onQuit(): Promise<unknown>
  onBackupStalled(isStalled: boolean): void
}

/** What protects a recording from a crash, a quit and a sign-out. A preview has none of it. */
export class Safekeeping {
  readonly #announcement: CaptureAnnouncement
  readonly #stops: Unsubscribe[]
  #wav: WavBackup | null = null

  constructor(
    private readonly sessionId: string,
    private readonly events: SafekeepingEvents,
  ) {
    registerCurrentSession(sessionId)
    this.#announcement = announceCapture(sessionId)
    const report = (isStalled: boolean) => (about: { sessionId: string }) => {
      if (about.sessionId === sessionId) events.onBackupStalled(isStalled)
    }
    this.#stops = [
      finishBeforeQuit(events.onQuit),
      desktop.recording.onWavWriterStalled(report(true)),
      desktop.recording.onWavWriterRecovered(report(false)),
    ]
  }

  /** Never rejects: a recording goes on without its backup, with a warning. */
  async openBackup(): Promise<void> {
    this.#wav = new WavBackup(this.sessionId, LOG_TAG)
    if (!(await this.#wav.opened)) this.events.onBackupStalled(true)
  }

  /** There is sound from now on. */
  begin(): void {
    this.#announcement.begin()
  }

  write(frame: Int16Array): void {
    this.#wav?.write(frame)
  }

  setPaused(isPaused: boolean): void {
    this.#announcement.setPaused(isPaused)
  }

  async finalizeBackup(): Promise<void> {
    await this.#wav?.finalize()
  }

  async hasBackup(): Promise<boolean> {
    return (await this.#wav?.opened) ?? false
  }

  /** From here on recovery offers the backup, until a save has deleted it. */
  end(): void {
    for (const stop of this.#stops.splice(0)) stop()
    this.#announcement.end()
    unregisterCurrentSession(this.sessionId)
  }
}
