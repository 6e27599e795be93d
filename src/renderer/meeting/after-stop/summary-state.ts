/** What the reader knows of a recording that is still being finished, and what that means for its summary. */
import {
  CANCELLED,
  EMPTY_OUTPUT,
  MODEL_NOT_READY,
  NO_MODEL_AT_ALL,
  NO_MODEL_READY,
  PAST_TIME_LIMIT,
  TOO_LITTLE_CONTEXT,
  UNUSABLE_ANSWER,
} from '@shared/failure-texts'
import type { StagingId } from '@shared/ids'
import type { TranscriptCheck } from '@shared/recordings/transcript'
import { MINUTE, type Seconds } from '@shared/time/durations'
import type { CloudCheckView } from './steps'
import type { AfterStopEngine, AfterStopEntry } from './store'

/** After Stop, a summary that has not begun here, or not arrived from the cloud, counts as failed. */
const LOCAL_WAIT_MS = 2 * MINUTE
export const CLOUD_SUMMARY_GIVE_UP_MS = 10 * MINUTE

export type ReaderSummaryState = 'ready' | 'skipped' | 'writing' | 'waiting' | 'failed'

export interface AfterStopReaderData {
  engine: AfterStopEngine
  entry: AfterStopEntry | null
  transcriptId: string
  /** Its text has arrived there. `transcriptId` may be from before. */
  isInAccount: boolean
  localStagingId: StagingId | null
  durationSec: Seconds
  hasTranscript: boolean
  hasSummary: boolean
  /** This computer has not come to the end of its steps after the save. */
  finishing: boolean
  /** This computer writes the summary now. */
  enriching: boolean
  enrichFailed: boolean
  /** The main process's reason for the last summary that it did not write. */
  failureReason: string | null
  speakersPending: boolean
  transcriptCheck: TranscriptCheck | null
  chapters: { has: boolean; running: boolean; failed: boolean; pending: boolean } | null
  /** Only of a recording that is still on this computer alone. */
  cloudCheck: CloudCheckView | null
  /** The cloud writes none for this recording. */
  summarySkipped: boolean
  /** The person has switched off the summary after a meeting on this computer. */
  summaryOff: boolean
  tooShort: boolean
  /** This computer records a meeting, and goes on with this recording after it. */
  waitsForMeeting: boolean
}

export function showAfterStop(data: AfterStopReaderData): boolean {
  return isBeingFinished(data) || isOnlyChecked(data)
}

/** The cloud listens to a recording that was finished long ago. Its other steps are no news. */
export function isOnlyChecked(data: AfterStopReaderData): boolean {
  const isGoingOn = data.cloudCheck?.state === 'next' || data.cloudCheck?.state === 'working'
  return !data.entry && isGoingOn && !isBeingFinished(data)
}

function isBeingFinished(data: AfterStopReaderData): boolean {
  if (data.entry) return !data.entry.dismissed
  const isWorking = data.speakersPending || data.enriching || data.transcriptCheck !== null || data.chapters?.running
  return data.engine === 'local' && Boolean(isWorking || (data.enrichFailed && !data.hasSummary))
}

export function afterStopSummaryState(data: AfterStopReaderData, now: number): ReaderSummaryState {
  const { summary: tracked, stoppedAt = Number.NEGATIVE_INFINITY, savingAt = stoppedAt } = data.entry ?? {}
  if (data.hasSummary) return 'ready'
  if (tracked === 'skipped') return 'skipped'
  if (data.engine === 'cloud') {
    // The notes bring a summary with them.
    if (data.entry?.notes === 'writing') return 'writing'
    if (data.summarySkipped && tracked !== 'ready') return 'skipped'
    return tracked !== 'failed' && now - savingAt < CLOUD_SUMMARY_GIVE_UP_MS ? 'writing' : 'failed'
  }
  if (tracked === 'writing' || data.enriching) return 'writing'
  if (data.failureReason !== null && !isSummaryFailure(data.failureReason)) return 'skipped'
  if (tracked === 'failed' || data.enrichFailed) return 'failed'
  // It is written, and the page has yet to read it.
  if (tracked === 'ready') return 'writing'
  if (data.tooShort || (data.summaryOff && !tracked)) return 'skipped'
  return data.speakersPending || data.finishing || now - stoppedAt < LOCAL_WAIT_MS ? 'waiting' : 'failed'
}

const KIND_OF_REASON = {
  [EMPTY_OUTPUT]: 'check',
  [NO_MODEL_AT_ALL]: 'notReady',
  [NO_MODEL_READY]: 'notReady',
  [MODEL_NOT_READY]: 'notReady',
  cloud_skipped_private: 'cloudNotAllowed',
  cloud_skipped_disabled: 'cloudNotAllowed',
  [CANCELLED]: 'cancelled',
  empty_transcript: 'noWords',
} as const

/** A reason can have a prefix, such as "Error: ". */
const KIND_OF_PART = [
  [UNUSABLE_ANSWER, 'check'],
  [TOO_LITTLE_CONTEXT, 'room'],
  [PAST_TIME_LIMIT, 'tooLong'],
] as const

export type LocalSummaryFailureKind =
  (typeof KIND_OF_REASON)[keyof typeof KIND_OF_REASON] | (typeof KIND_OF_PART)[number][1] | 'cloudFailed' | 'other'

export function isSummaryFailure(reason: string | null): boolean {
  return reason !== null && localSummaryFailureKind(reason) !== 'cancelled' && !isNoFault(reason)
}

/** To have no language model is a choice, not a fault of every meeting. And without words there is nothing to write. */
function isNoFault(reason: string): boolean {
  return ['notReady', 'noWords'].includes(localSummaryFailureKind(reason))
}

export function localSummaryFailureKind(reason: string | null | undefined): LocalSummaryFailureKind {
  const text = reason?.trim() ?? ''
  const kind =
    KIND_OF_PART.find(([part]) => text.includes(part))?.[1] ?? KIND_OF_REASON[text as keyof typeof KIND_OF_REASON]
  return kind ?? (text.startsWith('cloud_') ? 'cloudFailed' : 'other')
}
