import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { AudioCaptureStoppedBanner } from './AudioCaptureStoppedBanner'
import { MeetingCaptureBar } from './MeetingCaptureBar'

/** For the top of the window: sound is being lost. */
export default function CaptureStrips() {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const visible = useMeetingStore((meeting) => meeting.audioCaptureStopped)
  const reason = useMeetingStore((meeting) => meeting.audioCaptureStoppedReason)
  return (
    <>
      <AudioCaptureStoppedBanner visible={visible} reason={reason} />
      {meetingSessionId && <MeetingCaptureBar meetingSessionId={meetingSessionId} />}
    </>
  )
}
