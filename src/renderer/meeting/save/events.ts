/** Apart from the service, so that the frame can follow saves without loading the code that runs them. */
import type { PersistReply } from '@bridge/namespaces/offline/streaming'
import { Emitter } from '@shared/events'

/** `lookup_failed`: a backup could not be read, so the sound may still exist. */
export type AudioDemotionReason = 'lookup_failed' | 'no_blob'

export interface AudioDemotionChoice {
  choice: 'recover' | 'transcript_only' | 'discard'
}

export type NothingSavedReason = Exclude<NonNullable<PersistReply['code']>, 'WRITE_FAILED'>

export interface EnhanceFailure {
  /** A sentence for the person. */
  error: string
  rateLimit?: { retryAfter: number; message: string }
  /** The meeting is kept away from cloud AI. Its save is complete. */
  skippedByChoice?: true
  /** There is no language model, or nothing to work from, so another try would fail too. The save is complete. */
  isFinal?: true
}

export type SaveEventBody =
  | { type: 'upload-start' }
  /** `isOffline`: there is no connection, and so this attempt goes on when there is one. */
  | { type: 'upload-retry'; attempt: number; nextAttemptAt: number; statusCode: number | null; isOffline?: true }
  /** With `nothingSaved` the ids name no recording: WAV and notes stay, and recovery offers them. */
  | { type: 'upload-complete'; transcriptId: string; mediaId: string; nothingSaved?: NothingSavedReason }
  | { type: 'upload-stored'; mediaId?: string }
  | { type: 'upload-failed'; error: string; retryCount: number }
  | { type: 'audio-demoted'; reason: AudioDemotionReason }
  | { type: 'enhance-start' }
  /** Also after `enhance-save-failed`: the page then holds the only copy. */
  | { type: 'enhance-complete'; transcriptId: string; enhancedMarkdown: string; templateId?: string | null }
  | ({ type: 'enhance-failed' } & EnhanceFailure)
  | { type: 'enhance-save-failed' }
  /** What an earlier save could not store has been recovered, or discarded. */
  | { type: 'recovery-complete' }
  /** The last event of every save, whatever its outcome. */
  | { type: 'pipeline-complete' }

/** `sessionId` is the meeting's. */
export type SaveEvent = SaveEventBody & { sessionId: string }

type SaveEvents = Emitter<{ 'save-event': [SaveEvent] }>

export const saveEvents: SaveEvents = new Emitter()
