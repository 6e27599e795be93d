import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import type { MessageKey } from '@renderer/lib/i18n'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { useDesktopSetting } from '@renderer/lib/settings'
import { type LocalSummaryFailureKind, localSummaryFailureKind } from '@renderer/meeting/after-stop/summary-state'
import { CUT_SHORT, MODEL_NOT_READY, NEVER_STARTED, NO_MODEL_AT_ALL, NO_MODEL_READY } from '@shared/failure-texts'
import type { StagingId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { useQuery } from '@tanstack/react-query'
import type { summaryWords } from './words'

type Key = MessageKey<typeof summaryWords>

const LOCAL_SUMMARY_REASON_KEY: Partial<Record<LocalSummaryFailureKind, Key>> = {
  check: 'localSummaryReasonCheck',
  room: 'localSummaryReasonRoom',
  tooLong: 'txSummaryErrTooLong',
  cloudFailed: 'afterStopCloudFailed',
  cloudNotAllowed: 'afterStopCloudNotAllowed',
}

const KEY_OF_REASON: Record<string, Key> = {
  [NO_MODEL_AT_ALL]: 'txSummaryErrNoModel',
  [NO_MODEL_READY]: 'txSummaryErrModelNotReady',
  [MODEL_NOT_READY]: 'txSummaryErrModelNotReady',
  unknown_error: 'txSummaryErrUnknown',
  empty_transcript: 'readerSummaryNoWords',
  [CUT_SHORT]: 'readerSummaryInterrupted',
  [NEVER_STARTED]: 'readerSummaryInterrupted',
}

/** In the person's words. A reason that we don't know is returned as it is, so that support can search for it. */
function describeLocalEnrichError(reason: string, t: (key: Key) => string): string {
  const key = KEY_OF_REASON[reason.trim()] ?? LOCAL_SUMMARY_REASON_KEY[localSummaryFailureKind(reason)]
  return key ? t(key) : reason
}

/** A sentence for the person, and under it what only support understands. */
export function explainLocalEnrichError(reason: string, t: (key: Key) => string): { reason: string; detail?: string } {
  const described = describeLocalEnrichError(reason, t)
  return described === reason && reason ? { reason: t('readerSummaryStopped'), detail: reason } : { reason: described }
}

/**
 * The person has left summaries to cloud AI, which may not read this recording by itself. Each further try would end the
 * same way, until the setting is changed.
 */
export function useIsSummaryLeftToCloud(stagingId: StagingId, failureReason: string | null | undefined): boolean {
  const model = useDesktopSetting('offline_default_ai_model')
  const isLeftToCloud = model !== undefined && !isLocalAiModel(model)
  // Then the model on this computer writes it all the same.
  const isDeclined = useAIConsentStatus() === 'denied'
  const { data: decision } = useQuery({
    queryKey: ['cloud-ai-decision', stagingId, useDesktopSetting('local_recordings_ai')],
    queryFn: () => cloudAiDecision({ transcriptId: localStagingIdOf(stagingId) }, 'summary'),
    enabled: isLeftToCloud,
    staleTime: 0,
  })
  const isRefused = decision?.allowed === false || localSummaryFailureKind(failureReason) === 'cloudNotAllowed'
  return isLeftToCloud && !isDeclined && isRefused
}

/** Not after a stopped run, nor when the cloud has just said no. */
export function offersCloudAfter(reason: string): boolean {
  const kind = localSummaryFailureKind(reason)
  return kind !== 'cancelled' && kind !== 'cloudNotAllowed'
}
