/** What was typed in a meeting of which nothing was recorded is offered for the next one, and stays stored until then. */
import type { MeetingRow, MeetingStartOptions, UnstartedMeeting } from '@bridge/namespaces/meeting'
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import { continueUnstartedMeeting, listUnstartedMeetings } from '@main/database/meetings/meeting-sessions'
import { type Db, transaction } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { getCurrentUserId } from '@main/session'
import type { UserId } from '@shared/ids'
import type { ShellPage } from '@shell/api'
import { readRecoverMeetingContext } from './recovery/find-meeting'
import { discardTurnsBackup } from './recovery/turns-backup'
import { startMeetingRow } from './rows'

/** The window that started the meeting, or to which it was offered. */
const holders = new Map<string, ShellPage>()

/**
 * Returns null both when there is no unstarted meeting and when each one is held by another window
 * that still exists.
 */
export function findUnstartedMeeting(db: Db, userId: UserId, page: ShellPage): UnstartedMeeting | null {
  const meeting = listUnstartedMeetings(db, userId).find(({ id }) => {
    const holder = holders.get(id)
    // The same page may ask again, for example after a reload, and is offered the meeting it
    // already holds.
    return !holder || holder === page || holder.isDestroyed()
  })
  if (!meeting) return null
  const { id } = meeting
  // Looking up a title or notes comes after the claim; neither has to exist for the offer to
  // stand.
  holders.set(id, page)
  const title = readRecoverMeetingContext(db, getOwnFolder('recordings'), userId, id)?.title ?? ''
  return { id, title, notes: getMeetingNotes(db, id)?.raw_content ?? '' }
}

export function startMeetingInWindow(db: Db, page: ShellPage, options: MeetingStartOptions = {}): MeetingRow {
  const userId = getCurrentUserId()
  // Without a user or an unstartedId the list stays empty, so nothing is continued and a plain new
  // meeting starts.
  const unstarted = userId && options.unstartedId ? listUnstartedMeetings(db, userId) : []
  const continued = unstarted.find(({ id }) => id === options.unstartedId)
  // The new row and the takeover of the old meeting succeed or fail together.
  const row = transaction(db, () => {
    const row = startMeetingRow(db, options)
    if (continued) continueUnstartedMeeting(db, continued.id, row.id)
    return row
  })
  // The new meeting belongs to the window that started it, under the id the row was given.
  holders.set(row.id, page)
  if (continued) {
    // The old id is dropped only once its content has moved to the new row; a failure before this
    // point leaves its holder and its backup as they were.
    holders.delete(continued.id)
    discardTurnsBackup(getOwnFolder('recordings'), continued.id)
  }
  return row
}
