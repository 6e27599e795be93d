/*
 * Adapts an open recording to the follow-up card: one that is only here gets a null cloud id, and
 * the e-mail data is gathered on request, not at render.
 */
import { followUpDataOf } from '@renderer/lib/export/follow-up'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { FollowUpEmailCard } from './FollowUpEmailCard'

/** For the reader, below the action items. */
export function FollowUpEmail({ recording }: { recording: OpenRecording }) {
  return (
    <FollowUpEmailCard
      cloudTranscriptId={recording.onlyHere ? null : recording.id}
      localAttendees={recording.detail.attendeeNames}
      online={navigator.onLine}
      emailData={() => followUpDataOf(recording)}
    />
  )
}
