/*
 * Draws the warning strips of a live recording from its own store: capture stopped, source lost,
 * paused and idle. They all hang on the capture status, and none is drawn once it no longer counts
 * as capturing. Both ways to resume fetch the live recorder at the moment of the click.
 */
import { getLiveRecorder, useLiveRecordingStore } from '@renderer/meeting/start/live-recording'
import { isCapturingStatus } from '@renderer/meeting/state/live-managers'
import { useShallow } from 'zustand/react/shallow'
import { IdleStrip } from '../../window/notices/ForgottenStrips'
import { PausedStrip } from '../../window/notices/PausedStrip'
import { AudioCaptureStoppedBanner } from './AudioCaptureStoppedBanner'
import { DegradedSourceBanner } from './CaptureBanners'

/** The same for a live recording, which has no meeting: nothing is recorded, or soon nothing will be. */
export default function LiveRecordingStrips() {
  // Lays the fields out on one level, because `useShallow` compares no deeper. The status is
  // reduced to a boolean, so a move from one capturing status to another causes no render.
  const capture = useLiveRecordingStore(
    useShallow(({ capture }) => ({
      isCapturing: isCapturingStatus(capture.status),
      audioCaptureStopped: capture.audioCaptureStopped,
      audioCaptureStoppedReason: capture.audioCaptureStoppedReason,
      audioSourceDegraded: capture.audioSourceDegraded,
      audioSourceDegradedReason: capture.audioSourceDegradedReason,
      idleWarning: capture.idleWarning,
      idleAutoPaused: capture.idleAutoPaused,
      idleCause: capture.idleCause,
      pauseEndsAt: capture.pauseEndsAt,
    })),
  )
  if (!capture.isCapturing) return null
  return (
    <>
      <AudioCaptureStoppedBanner
        visible={capture.audioCaptureStopped}
        reason={capture.audioCaptureStoppedReason}
        getRecorder={getLiveRecorder}
      />
      <DegradedSourceBanner variant="strip" visible={capture.audioSourceDegraded} isOnlySource />
      <PausedStrip capture={capture} onResume={() => getLiveRecorder().resume()} />
      <IdleStrip capture={capture} />
    </>
  )
}
