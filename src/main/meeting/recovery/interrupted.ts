/** Meetings that ended without a Stop. */
import type { MeetingRow } from '@bridge/namespaces/meeting'
import { getMeetingSession, listOpenMeetings, updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { showNotification } from '@main/notifications'
import { findWavWithSound } from '@main/recording/wav/files'
import { mainText } from '@main/strings'
import type { UserId } from '@shared/ids'

/** Closes the user's meetings that an earlier run left open, so each is announced once. */
export function closeMeetingsOfEarlierRuns(db: Db, folder: string, userId: UserId, runStartedAt: number): void {
  const meetings = listOpenMeetings(db, userId, runStartedAt)
  for (const meeting of meetings) closeAsFailed(db, meeting)
  if (meetings.some((meeting) => hasSound(folder, meeting))) showRecoverableMeetingNotice()
}

/** For a meeting whose page is gone. After a reload the page itself says so. */
export function closeInterruptedMeeting(db: Db, folder: string, meetingId: string, isPageStillShown: boolean): void {
  const meeting = getMeetingSession(db, meetingId)
  if (meeting?.status !== 'recording' && meeting?.status !== 'paused') return
  closeAsFailed(db, meeting)
  if (!isPageStillShown && hasSound(folder, meeting)) showRecoverableMeetingNotice()
}

function closeAsFailed(db: Db, { id }: MeetingRow): void {
  updateMeetingSession(db, id, { status: 'failed' })
}

function hasSound(folder: string, { recording_session_id: sessionId }: MeetingRow): boolean {
  return sessionId !== null && findWavWithSound(folder, sessionId, 'active') !== null
}

function showRecoverableMeetingNotice(): void {
  showNotification(mainText('recoverableMeetingTitle'), mainText('recoverableMeetingBody'), { navigate: '/meeting' })
}
