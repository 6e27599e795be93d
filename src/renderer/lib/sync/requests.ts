/** What the person can ask of a "Sync to cloud". The main process announces what changed; only refusals are reported here. */

import type { CloudSyncLevel, SyncNowFailure } from '@bridge/namespaces/offline/cloud-requests'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { StagingId } from '@shared/ids'
import { describeSyncFailure } from './outcome'
import { syncWords } from './words'

/** True when the sync was stopped before anything was sent. */
export async function requestStopCloudSync(stagingId: StagingId): Promise<boolean> {
  const { t } = getT(syncWords)
  try {
    const reply = await desktop.offline.queue.stopCloudSync(stagingId)
    if (reply.ok) return true
    if (reply.code === 'ALREADY_SENDING') notify('info', t('txCloudStopTooLate'))
    else notify('error', t('txCloudStopFailed'), { body: explainError(reply.error) })
  } catch (error) {
    tellRejection(t('txCloudStopFailed'), error)
  }
  return false
}

/** The transfer's own row in the activity centre shows what becomes of it. */
const SHOWN_BY_ROW = ['FLUSH_TIMED_OUT', 'ALREADY_SYNCING', 'STOPPED']

export async function retryCloudSync(stagingId: StagingId, name: string | null): Promise<void> {
  const reply = await requestSync(stagingId, name)
  if (reply && !reply.ok && !SHOWN_BY_ROW.includes(reply.code)) tellRefusal(reply)
}

/**
 * For a person who watches: every outcome is told. Resolves when the recording has arrived, or goes on by itself.
 * `showCopy` has the pages show it as the copy in the cloud, so that none of them contradicts the notice.
 */
export async function syncToCloud(
  stagingId: StagingId,
  name: string | null,
  { level, showCopy }: { level?: CloudSyncLevel; showCopy(transcriptId: string): Promise<void> },
): Promise<void> {
  const { t } = getT(syncWords)
  const reply = await requestSync(stagingId, name, level)
  if (!reply) return
  if (reply.ok) await showCopy(reply.serverTranscriptId)
  if (!reply.ok) tellRefusal(reply)
  else if (reply.mediaPending) notify('warning', t('txCloudSynced'), { body: t('activityCloudSyncMediaRetry') })
  else notify('success', t('txCloudSynced'), { body: t('txCloudSyncedBody') })
}

/** For a video that was cancelled, or that has failed. The activity list shows what becomes of it. */
export async function sendVideoAgain(clientStagingId: StagingId): Promise<void> {
  const { t } = getT(syncWords)
  try {
    const reply = await desktop.offline.queue.videoLegControl({ clientStagingId, action: 'retry' })
    if (reply.ok) notify('info', t('txCloudStillRunning'), { body: t('txCloudStillRunningBody') })
    else if (reply.code === 'ALREADY_SENT') notify('info', t('txCloudAlreadySynced'))
    else notify('error', t('txCloudFailed'), { body: explainError(reply.error) })
  } catch (error) {
    tellRejection(t('txCloudFailed'), error)
  }
}

/** Null when the request itself failed, which is told here. */
async function requestSync(stagingId: StagingId, name: string | null, level?: CloudSyncLevel) {
  try {
    return await desktop.offline.queue.syncToCloudNow(stagingId, name, level)
  } catch (error) {
    tellRejection(getT(syncWords).t('txCloudFailed'), error)
    return null
  }
}

function tellRefusal({ code, error }: SyncNowFailure): void {
  const { t } = getT(syncWords)
  if (code === 'STOPPED') return
  if (code === 'FLUSH_TIMED_OUT') notify('warning', t('txCloudStillRunning'), { body: t('txCloudStillRunningBody') })
  else if (code === 'ALREADY_SYNCING') notify('info', t('txCloudStillRunning'))
  else if (code === 'ALREADY_SYNCED') {
    notify('info', t('txCloudAlreadySynced'), { body: t('txCloudAlreadySyncedBody') })
  } else notify('error', t('txCloudFailed'), { body: describeSyncFailure(error) })
}

function tellRejection(title: string, error: unknown): void {
  const { t } = getT(syncWords)
  if (isUnserved(error)) notify('error', t('txCloudUnavailable'), { body: t('txCloudUnavailableBody') })
  else notify('error', title, { body: explainError(error) })
}
