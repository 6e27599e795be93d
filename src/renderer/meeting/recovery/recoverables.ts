/** The recordings that wait to be brought back, with what is known of their meetings. */
import { desktop } from '@renderer/lib/desktop'
import { type RecoverableRow, type RecoverableScan, scanRecoverables } from '@renderer/lib/recovery/scan'
import { forgetDiscardedSession } from '@renderer/lib/upload/live-discard'

export type Recoverable = RecoverableRow & {
  title: string | null
  /** Under which its notes and its live transcript are stored. */
  meetingSessionId: string
  hasNotes: boolean
}

export interface ListedRecoverables extends RecoverableScan {
  rows: Recoverable[]
}

/** Also deletes what a crash has left of discarded recordings. */
export async function listRecoverables(): Promise<ListedRecoverables> {
  const scan = await scanRecoverables()
  for (const sessionId of scan.discardedSessionIds) {
    console.info('[RecoveryBanner] orphan WAV for discarded session, deleting:', sessionId)
    await forgetDiscardedSession(sessionId)
  }
  const meetings = await Promise.all(scan.rows.map(readMeeting))
  const meetingIds = meetings.map(({ meetingSessionId }) => meetingSessionId)
  const idsWithNotes = await desktop.notes.listSessionsWithContent(meetingIds).catch((): string[] => [])
  const rows = scan.rows.map((row, index) => {
    const { title, meetingSessionId } = meetings[index] ?? { title: null, meetingSessionId: row.sessionId }
    const hasSavedNotes = row.kind === 'sqlite-queue' && Boolean(row.save.notes_markdown?.trim())
    return { ...row, title, meetingSessionId, hasNotes: hasSavedNotes || idsWithNotes.includes(meetingSessionId) }
  })
  return { ...scan, rows }
}

async function readMeeting(row: RecoverableRow): Promise<Pick<Recoverable, 'title' | 'meetingSessionId'>> {
  const save = row.kind === 'sqlite-queue' ? row.save : null
  // The save of a long meeting begins before its Stop, and until then has only the title that the meeting began with.
  const hasContent = save?.transcript_json || save?.media_id
  const meeting = hasContent ? null : await desktop.meeting.getRecoverContext(row.sessionId).catch(() => null)
  return {
    title: meeting?.title ?? save?.title ?? null,
    meetingSessionId: meeting?.meetingSessionId ?? row.sessionId,
  }
}
