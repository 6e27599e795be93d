import { isLiveMeetingStatus, type MeetingStatus } from '@renderer/meeting/state/meeting-state'

interface ScreenChipInput {
  meetingSessionId: string | null
  /** The meeting whose screen video runs, and the one whose screen video is starting. */
  liveFor: string | null
  startingFor: string | null
  /** Any screen capture is starting. */
  starting: boolean
  status: MeetingStatus
  hasVideoLink: boolean
}

/** `add` offers to record the screen beside the meeting. */
export function liveScreenChipState(input: ScreenChipInput): 'none' | 'add' | 'video' {
  const { meetingSessionId } = input
  if (!meetingSessionId) return 'none'
  if (input.liveFor === meetingSessionId) return 'video'
  const isStarting = input.starting || input.startingFor === meetingSessionId
  return !isStarting && isLiveMeetingStatus(input.status) && !input.hasVideoLink ? 'add' : 'none'
}
