import { AudioCaptureStoppedBanner } from '@renderer/components/meeting/live/banners/AudioCaptureStoppedBanner'
import {
  DegradedSourceBanner,
  LocalBackupStalledBanner,
  ReconnectingBanner,
} from '@renderer/components/meeting/live/banners/CaptureBanners'
import { IdlePausedStrip } from '@renderer/components/meeting/window/notices/IdlePausedStrip'
import { getLiveRecorder, useLiveRecordingStore } from '@renderer/meeting/start/live-recording'

/** What is wrong with the running live recording, the most serious first. */
export function LiveWarnings() {
  const capture = useLiveRecordingStore((live) => live.capture)
  return (
    <>
      <AudioCaptureStoppedBanner
        visible={capture.audioCaptureStopped}
        reason={capture.audioCaptureStoppedReason}
        getRecorder={getLiveRecorder}
      />
      <IdlePausedStrip
        visible={capture.idleAutoPaused}
        cause={capture.idleCause}
        onResume={() => getLiveRecorder().resume()}
      />
      <DegradedSourceBanner visible={capture.audioSourceDegraded} isOnlySource />
      <LocalBackupStalledBanner visible={capture.localBackupStalled} />
      <ReconnectingBanner visible={capture.isReconnecting} attempt={capture.reconnectAttempt} />
    </>
  )
}
