import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import type { CaptureState } from './capture-state'
import type { StateListener } from './state-publisher'

/** What a screen needs of a running recording, whichever engine transcribes it. Start and stop differ by engine. */
export interface LiveRecorder<Time extends number = number> {
  getState(): CaptureState<Time>
  /** Replaces the one listener. */
  setOnStateChange(listener: StateListener<Time> | null): void
  /** Null when nothing is being recorded. */
  getSessionId(): string | null
  /** For those who watch over the sound. Null when nothing is being recorded. */
  getCaptureGraph(): CaptureGraph | null
  /** The sound that goes into the saved file. */
  getSavedRecordingStream(): MediaStream | null
  /** Closes every output together: transcription, WAV backup, saved file and clock. */
  pause(): void
  resume(): void
  /** After `audioCaptureStopped`. Resolves with whether sound arrives again. */
  tryResumeAudioCapture(): Promise<boolean>
}
