import type { MessageKey } from '@renderer/lib/i18n'
import { type LocalSummaryFailureKind, localSummaryFailureKind } from '@renderer/meeting/after-stop/summary-state'
import { CUT_SHORT, NEVER_STARTED } from '@shared/job-errors'
import type { summaryWords } from './words'

type Key = MessageKey<typeof summaryWords>

export const LOCAL_SUMMARY_REASON_KEY: Partial<Record<LocalSummaryFailureKind, Key>> = {
  check: 'localSummaryReasonCheck',
  room: 'localSummaryReasonRoom',
  tooLong: 'txSummaryErrTooLong',
  cloudFailed: 'afterStopCloudFailed',
  cloudNotAllowed: 'afterStopCloudNotAllowed',
}

const KEY_OF_REASON: Record<string, Key> = {
  no_local_model_ready_install_one: 'txSummaryErrNoModel',
  no_local_model_ready: 'txSummaryErrModelNotReady',
  model_not_ready: 'txSummaryErrModelNotReady',
  unknown_error: 'txSummaryErrUnknown',
  empty_transcript: 'readerSummaryNoWords',
  [CUT_SHORT]: 'readerSummaryInterrupted',
  [NEVER_STARTED]: 'readerSummaryInterrupted',
}

/** In the person's words. A reason that we don't know is shown as it is, so that support can search for it. */
export function describeLocalEnrichError(reason: string, t: (key: Key) => string): string {
  const key = KEY_OF_REASON[reason.trim()] ?? LOCAL_SUMMARY_REASON_KEY[localSummaryFailureKind(reason)]
  return key ? t(key) : reason
}

/** Not after a stopped run, nor when the cloud has just said no. */
export function offersCloudAfter(reason: string): boolean {
  const kind = localSummaryFailureKind(reason)
  return kind !== 'cancelled' && kind !== 'cloudNotAllowed'
}
