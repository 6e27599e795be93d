import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { describeJobFailure } from '@renderer/lib/local-mode/job-failure'
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { openRecording } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSubscription } from '@renderer/lib/use-subscription'
import { localIdOf } from '@shared/recordings/ids'
import { useLocation, useNavigate } from 'react-router'
import { announceLocalTranscribeCompletion, isLocalModeDiagnosticJob } from './completion-notices'
import { activityWords } from './words'

/** A transcription leaves the activity centre when it ends, so a toast says how it ended. */
export function useTranscriptionNotices(): void {
  const { t } = useT(activityWords)
  const navigate = useNavigate()
  const { pathname } = useLocation()
  useSubscription(desktop.offline.hub.onJobUpdate, (event) => {
    if (event.userId !== getCurrentUserId() || isLocalModeDiagnosticJob(event.sourcePanel)) return
    const { jobId, displayName } = event
    const toastId = `transcription:${jobId}`
    if (event.type === 'completed') {
      const id = event.clientStagingId && localIdOf(event.clientStagingId)
      const action = id ? { label: t('localToastOpen'), onClick: () => openRecording(navigate, id) } : undefined
      announceLocalTranscribeCompletion({ jobId, displayName, toastId, action, cloudSyncOptedOut: false })
    } else if (event.type === 'failed' && !isPanelShown(event.sourcePanel, pathname)) {
      const title = t('localToastNotTranscribed', { name: displayName || t('localToastDefaultName') })
      notify('error', title, { id: toastId, body: describeJobFailure(event.errorMessage) })
    }
  })
}

/** The panel's own row tells of a failure, and a toast would cover its Retry. */
function isPanelShown(panel: string, pathname: string): boolean {
  const { view, activeTab } = useTranscribeHubStore.getState()
  return pathname === PLACES.upload.href && view === 'active' && activeTab === panel
}
