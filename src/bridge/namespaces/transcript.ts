import type { SummaryExtras } from '@shared/cloud/local-recordings'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import type { StagingId } from '@shared/ids'
import type { Qwen3Toggle } from '@shared/post-processing/toggles'
import type { Chapter, TranscriptSegment } from '@shared/recordings/transcript'
import type { IpcErrorCode, IpcFailure, IpcResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/transcript'

export interface TranslationOverlay {
  translatedSegments: (Pick<CloudTranscriptSegment, 'text'> & Partial<CloudTranscriptSegment>)[]
  translatedText: string | null
  originalText: string | null
  translatedTo: string | null
}

export interface LocalTranslation {
  recordingId: string
  language: string
  translatedText: string
  /** Lines with `text` and, where they are known, `start` and `end` in seconds and `speaker`. */
  translatedSegments: unknown[] | null
  model: string | null
  createdAt: number
  updatedAt: number
}

/** Texts that are absent are empty. */
export interface LocalFallbackSummary {
  stagingId: StagingId
  /** The recording's files are still on this computer. */
  hasFiles: boolean
  /** The notes as a model wrote them up. */
  enhancedContent: string
  /** The notes as they were typed. */
  originalContent: string
  /** They were edited here after the recording had gone to the cloud, which may not have that edit. */
  hasLateNotes: boolean
  /** The summary of the recording. */
  enrichmentEnhancedContent: string
  transcriptText: string | null
  transcriptSegments: TranscriptSegment[] | null
  originalFilename: string | null
}

/** Of a recording in the account, what a model here has written since and the account does not have. */
export interface LateWriting {
  clientStagingId: StagingId
  summary: (SummaryExtras & Pick<TranscriptDetail, 'summaryMarkdown'>) | null
  chapters: Chapter[] | null
}

export interface ResolvedTranscriptId {
  kind: 'transcript' | 'media' | 'staging' | 'unknown'
  transcriptId: string | null
  stagingId: StagingId | null
}

export interface RestoredRecording {
  outcome: 'no-user' | 'not-synced-here' | 'restored' | 'cloud-still-there' | 'unknown'
  stagingId: StagingId | null
}

export type TurnsSaved = { saved: true; path: string } | { saved: false; error?: string }

export interface TurnsDiscarded {
  deleted: boolean
  error?: string
}

export type ToggleRequest = z.infer<typeof schemas.toggleRequest>

export interface ToggleSuccess {
  ok: true
  /** In the order of the request. */
  appliedToggles: Qwen3Toggle[]
  processedText: string
  /** Of a run that translated. */
  translatedText?: string
  /** The translation is stored line by line, with times and speakers. */
  perSegmentTranslationApplied?: true
}

type ToggleFailureCode = 'NO_ACTIVE_TOGGLE' | 'LLM_FAILED' | 'NO_TEXT' | 'NOT_STORED'

export type ToggleResult = ToggleSuccess | IpcFailure<ToggleFailureCode | IpcErrorCode>

/** The share of the namespace `transcript` that needs the language model. */
export const transcriptToggles = {
  /** Works at once and answers when it is done. Pages queue a job with `postProcessing.enqueue` instead. */
  applyQwen3TogglesMulti: request<(request: ToggleRequest) => ToggleResult>('transcript:apply-qwen3-toggles-multi'),
}

/** The share of the namespace `transcript` that keeps a live meeting's turns on disk until the meeting is saved. */
export const turnsBackup = {
  saveTurns: request<(meetingSessionId: string, turnsJson: string) => TurnsSaved>('transcript:save-turns'),
  /** By the id of the meeting or of its WAV backup. */
  loadTurns: request<(sessionId: string) => string | null>('transcript:load-turns'),
  /** By the id of the meeting or of its WAV backup. The meeting's live state goes too. */
  discardTurns: request<(sessionId: string) => TurnsDiscarded>('transcript:discard-turns'),
}

export const transcript = {
  hasLocalAudio:
    request<(serverTranscriptId: string) => IpcResult<{ hasLocal: boolean; mimeType?: string; sizeBytes?: number }>>(
      'transcript:has-local-audio',
    ),
  getTranslationOverlay: request<(serverTranscriptId: string) => IpcResult<{ overlay: TranslationOverlay | null }>>(
    'transcript:get-translation-overlay',
  ),
  listLocalTranslations: request<(recordingIds: string[]) => IpcResult<{ translations: LocalTranslation[] }>>(
    'transcript:list-local-translations',
  ),
  getLocalFallbackSummary: request<(transcriptId: string) => LocalFallbackSummary | null>(
    'transcript:get-local-fallback-summary',
  ),
  getLateWriting: request<(transcriptId: string) => LateWriting | null>('transcript:get-late-writing'),
  resolveTranscriptId: request<(id: string) => ResolvedTranscriptId>('transcript:resolve-id'),
}

/** The share of the namespace `transcript` that needs the sync. */
export const cloudCopy = {
  /** Brings back what this computer kept of a recording whose cloud copy was deleted. */
  restoreLocalIfCloudGone: request<(transcriptId: string) => RestoredRecording>(
    'offline:queue:restore-local-if-cloud-gone',
  ),
}
