import type { CloudImproveEvent } from '@bridge/namespaces/offline/cloud-improve'
import { cloudCheckReasonKey as cloudImproveReasonKey } from '@renderer/lib/activity/texts'
import { activityWords } from '@renderer/lib/activity/words'
import { ensureAIConsent } from '@renderer/lib/consent'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSubscription } from '@renderer/lib/use-subscription'
import { errorCode } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { cloudTranslationsKey } from '../../translations/use-reader-translations'
import { readerProcessingWords } from '../words'

interface Failure {
  code?: string
  error?: string
}

type Reply = { ok: true } | ({ ok: false } & Failure)

/** Returns whether the run is queued, or planned. Says why when it is not. */
export async function startCloudImprove(stagingId: StagingId): Promise<boolean> {
  const { t } = getT(readerProcessingWords)
  if (!(await ensureAIConsent(t('cloudImproveConsentReason')))) return false
  return succeeds(desktop.offline.cloudImprove.request(stagingId), t('cloudImproveNotStarted'))
}

export async function cancelCloudImprove(stagingId: StagingId): Promise<void> {
  const { t } = getT(readerProcessingWords)
  await succeeds(desktop.offline.cloudImprove.cancel(stagingId), t('cloudImproveNotCancelled'))
}

export async function undoCloudImprove(id: string, stagingId: StagingId): Promise<void> {
  const { t } = getT(readerProcessingWords)
  if (!(await succeeds(desktop.offline.cloudImprove.undo(stagingId), t('cloudImproveNotUndone')))) return
  showNewText(id)
  void queryClient.invalidateQueries({ queryKey: queryKeys.cloudImproveStatus(stagingId) })
  notify('success', t('redoUndone'))
}

/** Shows the result and says how a run ended, wherever the person is in the recording. */
export function useCloudImproveOutcome(id: string, stagingId: StagingId | null): void {
  useSubscription(
    desktop.offline.cloudImprove.onChanged,
    ({ clientStagingId, state, ...failure }: CloudImproveEvent) => {
      if (clientStagingId !== stagingId) return
      const { t } = getT(readerProcessingWords)
      if (state === 'failed') notify('error', t('redoTranscriptFailed'), { body: describeCloudImproveFailure(failure) })
      if (state !== 'done') return
      showNewText(id)
      notify('success', t('redoTranscriptDone'), {
        action: { label: t('redoUndo'), onClick: () => void undoCloudImprove(id, clientStagingId) },
      })
    },
  )
}

function showNewText(id: string): void {
  void queryClient.invalidateQueries({ queryKey: queryKeys.transcript(id) })
  void queryClient.invalidateQueries({ queryKey: cloudTranslationsKey(id) })
  void queryClient.resetQueries({ queryKey: queryKeys.speakerSuggestions(id) })
  void queryClient.invalidateQueries({ queryKey: queryKeys.transcripts })
}

async function succeeds(reply: Promise<Reply>, title: string): Promise<boolean> {
  const result = await reply.catch((error: unknown) => {
    console.warn('[Reader] cloud improvement failed:', error)
    return { ok: false as const, code: errorCode(error) }
  })
  if (!result.ok) notify('error', title, { body: describeCloudImproveFailure(result) })
  return result.ok
}

/** The activity centre gives the same reasons. What only the service can know, such as what to install first, it says itself. */
export function describeCloudImproveFailure({ code, error }: Failure): string {
  return (code === 'NOT_AVAILABLE' && error) || getT(activityWords).t(cloudImproveReasonKey(code))
}
