import type { Service } from '@main/lifecycle'
import { getRecordingState } from '@main/recording/state'
import { Emitter, type Unsubscribe } from '@shared/events'

/** Counts the transcriptions that run on this computer, so that other heavy work can stay out of their way. */
export class LocalTranscriptionActivity {
  #count = 0
  #liveCount = 0
  readonly #events = new Emitter<{ idle: [] }>()

  beginLocalTranscription({ live = false } = {}): void {
    this.#count++
    if (live) this.#liveCount++
  }

  /** An end too many is harmless. */
  endLocalTranscription({ live = false } = {}): void {
    if (live && this.#liveCount > 0) this.#liveCount--
    if (this.#count > 0 && --this.#count === 0) this.#events.emit('idle')
  }

  isLocalTranscriptionActive(): boolean {
    return this.#count > 0
  }

  isLiveLocalTranscriptionActive(): boolean {
    return this.#liveCount > 0
  }

  /** Called each time the last running transcription ends. */
  onLocalTranscriptionIdle(listener: () => void): Unsubscribe {
    return this.#events.on('idle', listener)
  }

  isMeetingDetectionPollPaused(): boolean {
    return this.isLocalTranscriptionActive() || getRecordingState().kind === 'screen'
  }
}

export function startActivity(): LocalTranscriptionActivity & Service {
  return new LocalTranscriptionActivity()
}
