/** What a live transcription on this computer reports, whichever engine runs it. `sessionId` is the id the page chose. */
import type { Seconds } from '../time/durations'

export interface WhisperStreamingBeginEvent {
  sessionId: string
  /** The local counterpart of a cloud session's id. */
  id: string
}

/** Times count from the first sample that the session received. */
export interface WhisperStreamingTurnEvent {
  sessionId: string
  /** Grows from one committed turn to the next, with gaps. */
  turn_order: number
  start: Seconds
  end: Seconds
  transcript: string
  /** True for a committed turn, false for the tentative words after it. An empty partial clears those. */
  end_of_turn: boolean
  /** A bare letter, where live speaker labels run. */
  speaker?: string
  /** A turn that is sent again has the same id. */
  turn_id?: string
  is_partial?: boolean
  partial_final_text?: string
  partial_unfinal_text?: string
}

export interface WhisperStreamingTerminationEvent {
  sessionId: string
  audio_duration_seconds: Seconds
  session_duration_seconds: Seconds
  /** The language that was asked for or detected. Absent when there is neither. */
  language?: string
}

/** The computer fell behind, the page asked, there is no graphics card, or the setting is Off. */
export type PreviewPaceReason = 'behind' | 'asked' | 'no-gpu' | 'off'

export interface WhisperStreamingPaceEvent {
  sessionId: string
  steppedAside: boolean
  reason: PreviewPaceReason
}

export interface WhisperStreamingErrorEvent {
  sessionId: string
  code: string
  message: string
}

export interface LiveTranscriptionEvents {
  begin: [WhisperStreamingBeginEvent]
  turn: [WhisperStreamingTurnEvent]
  termination: [WhisperStreamingTerminationEvent]
  pace: [WhisperStreamingPaceEvent]
  error: [WhisperStreamingErrorEvent]
}

/** A session goes on after one failed decode. Every other error ends it. */
export function isFatalLiveError(code: string): boolean {
  return code !== 'CHUNK_FAILED' && code !== 'KROKO_DECODE_FAILED'
}
