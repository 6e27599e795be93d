import { desktop } from '@renderer/lib/desktop'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSubscription } from '@renderer/lib/use-subscription'
import { announceLocalTranscribeCompletion, isLocalModeDiagnosticJob } from './completion-notices'
import { activityWords } from './words'

/** A transcription leaves the activity centre when it ends, so a toast says how it ended. */
export function useTranscriptionNotices(): void {
  const { t } = useT(activityWords)
  useSubscription(desktop.offline.hub.onJobUpdate, (event) => {
    if (event.userId !== getCurrentUserId() || isLocalModeDiagnosticJob(event.sourcePanel)) return
    const { jobId, displayName } = event
    const toastId = `transcription:${jobId}`
    if (event.type === 'completed') {
      announceLocalTranscribeCompletion({ jobId, displayName, toastId, cloudSyncOptedOut: false })
    } else if (event.type === 'failed') {
      const title = t('localToastNotTranscribed', { name: displayName || t('localToastDefaultName') })
      notify('error', title, { id: toastId, body: friendlyErrorMessage(event.errorMessage) })
    }
  })
}
