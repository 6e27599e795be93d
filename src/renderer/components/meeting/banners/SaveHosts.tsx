/*
 * Starts the hooks that recover saves, follow a meeting after Stop and attach video, and draws the
 * save strip and the audio demotion host beside them, so all share one lifetime.
 */
import { useAfterStopTracker } from '@renderer/meeting/after-stop/tracker'
import { useSaveRecovery } from '@renderer/meeting/save/use-save-recovery'
import { useMeetingVideoAttach } from '@renderer/meeting/screen/use-meeting-video-attach'
import { AudioDemotionHost } from './AudioDemotionHost'
import { SaveProgressBanner } from './SaveProgressBanner'

/** Mounted once for each signed-in user, above the routed page. */
export default function SaveHosts() {
  useSaveRecovery()
  useAfterStopTracker()
  useMeetingVideoAttach()
  return (
    <>
      <SaveProgressBanner />
      <AudioDemotionHost />
    </>
  )
}
