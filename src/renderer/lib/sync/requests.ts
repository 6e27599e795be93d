/** What the person can ask of a "Sync to cloud". The main process announces what changed; only refusals are reported here. */

import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { syncWords } from './words'

/** True when the sync was stopped before anything was sent. */
export async function requestStopCloudSync(stagingId: StagingId): Promise<boolean> {
  const { t } = getT(syncWords)
  try {
    const reply = await desktop.offline.queue.stopCloudSync(stagingId)
    if (reply.ok) return true
    if (reply.code === 'ALREADY_SENDING') notify('info', t('txCloudStopTooLate'))
    else notify('error', t('txCloudStopFailed'), { body: reply.error })
  } catch (error) {
    tellRejection(t('txCloudStopFailed'), error)
  }
  return false
}

/** The transfer's own row shows these. */
const QUIET_REFUSALS = ['FLUSH_TIMED_OUT', 'ALREADY_SYNCING', 'STOPPED']

export async function retryCloudSync(stagingId: StagingId, name: string | null): Promise<void> {
  const { t } = getT(syncWords)
  try {
    const reply = await desktop.offline.queue.syncToCloudNow(stagingId, name)
    if (reply.ok || QUIET_REFUSALS.includes(reply.code)) return
    if (reply.code === 'ALREADY_SYNCED')
      notify('info', t('txCloudAlreadySynced'), { body: t('txCloudAlreadySyncedBody') })
    else notify('error', t('txCloudFailed'), { body: reply.error })
  } catch (error) {
    tellRejection(t('txCloudFailed'), error)
  }
}

function tellRejection(title: string, error: unknown): void {
  const { t } = getT(syncWords)
  if (isUnserved(error)) notify('error', t('txCloudUnavailable'), { body: t('txCloudUnavailableBody') })
  else notify('error', title, { body: errorMessage(error) })
}
