import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { meetingSoundWarningText, useMeetingSoundStore, watchMeetingSound } from '@renderer/meeting/capture/sound-watch'
import { useEffect } from 'react'

/** One line above a running meeting, about sound that its recording has lost. Nothing on it changes the meeting. */
export function MeetingCaptureBar({ meetingSessionId }: { meetingSessionId: string }) {
  const event = useMeetingSoundStore((sound) => (sound.meetingSessionId === meetingSessionId ? sound.event : null))
  useEffect(() => watchMeetingSound(meetingSessionId), [meetingSessionId])
  if (!event) return null

  const { text, severity } = meetingSoundWarningText(event)
  const dismiss = event.status === 'recovered' ? () => useMeetingSoundStore.setState({ event: null }) : undefined
  return <NotificationBanner variant="strip" intent={severity} title={text} onDismiss={dismiss} />
}
