import { useAfterStopTracker } from '@renderer/meeting/after-stop/tracker'
import { useSaveRecovery } from '@renderer/meeting/save/use-save-recovery'
import { AudioDemotionHost } from './AudioDemotionHost'
import { SaveProgressBanner } from './SaveProgressBanner'

/** Mounted once for each signed-in user, above the routed page. */
export default function SaveHosts() {
  useSaveRecovery()
  useAfterStopTracker()
  return (
    <>
      <SaveProgressBanner />
      <AudioDemotionHost />
    </>
  )
}
