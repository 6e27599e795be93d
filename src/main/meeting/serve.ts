/*
 * Registers the handlers behind the meeting and meetingSessions namespaces, many of which pass
 * straight on to the database or the meeting row functions. The logic of its own here is the offer
 * of an unstarted meeting. findUnstarted picks one and notes the asking page in holders. start
 * then gets that id back as unstartedId and continues the meeting under a new row. holders is kept
 * in memory alone, so after a restart no meeting counts as held.
 */
import { type MeetingRow, type MeetingStartOptions, meeting, type UnstartedMeeting } from '@bridge/namespaces/meeting'
import { meetingSessions } from '@bridge/namespaces/meeting-sessions'
import { count, id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/meeting'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import {
  continueUnstartedMeeting,
  isMeetingOfAnotherUser,
  listMeetingSessions,
  listUnstartedMeetings,
  resolveMeetingLocalModeHint,
  setMeetingCloudAiChoice,
} from '@main/database/meetings/meeting-sessions'
import { listRecoveryEntries } from '@main/database/meetings/save-queue'
import { type Db, transaction } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { isNoUser, successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, requireUserId } from '@main/session'
import type { UserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { CLOUD_AI_REFUSED, cloudAiDecisionForRecording } from './cloud-ai'
import { isCallStillActive } from './detection/start'
import { readRecoverMeetingContext } from './recovery/find-meeting'
import { discardTurnsBackup } from './recovery/turns-backup'
import { changeStatus, discardMeeting, forgetCloudMeeting, startMeetingRow, stopMeeting } from './rows'

/**
 * Fills in when list is called without a limit.
 */
const DEFAULT_LIST_LIMIT = 200

/**
 * Anything that is not a string turns into undefined instead of failing the call, so stop, pause
 * and resume still run: an id of 42 is read as no id.
 */
const optionalText = z.string().optional().catch(undefined)

/** The window that started the meeting, or to which it was offered. */
const holders = new Map<string, ShellPage>()

/**
 * The handlers ask for the database when they are called, so registering them does not need it
 * yet.
 */
export function serveMeeting(): void {
  serve(meetingSessions, {
    list: {
      args: [count.optional()],
      run: forUser((db, userId, limit = DEFAULT_LIST_LIMIT) => listMeetingSessions(db, userId, limit)),
    },
  })
  serve(meeting, {
    start: {
      args: [schemas.startOptions.optional()],
      // Starting works without a user too, whereas the offer below asks for a user id first.
      run: (page, options) => startMeetingInWindow(getDatabase(), page, options),
    },
    findUnstarted: (page) => findUnstartedMeeting(getDatabase(), requireUserId(), page),
    stop: { args: [optionalText, optionalText], run: (page, id, outcome) => stopMeeting(page, id, outcome) },
    pause: {
      args: [optionalText],
      // paused is true in every reply; whether a row really went from recording to paused has to
      // be read from updated.
      run: (_, id) => ({ paused: true, updated: changeStatus(getDatabase(), id, 'recording', 'paused') }),
    },
    resume: {
      args: [optionalText],
      run: (_, id) => ({ resumed: true, updated: changeStatus(getDatabase(), id, 'paused', 'recording') }),
    },
    discard: {
      args: [id],
      run: successReply(forUser(discardMeeting), (error) => (isNoUser(error) ? { error: 'NOT_AUTHENTICATED' } : {})),
      refuse: () => ({ success: false, error: 'Invalid sessionId' }),
    },
    forgetCloudMeeting: { args: [id], run: forUser(forgetCloudMeeting) },
    getRecoverySessions: valueOr(
      [],
      forUser((db, userId) => listRecoveryEntries(db, userId, Date.now() - DAY)),
    ),
    cloudAiDecision: {
      args: [schemas.recordingReference],
      run: valueOr(CLOUD_AI_REFUSED, (_, recording) => cloudAiDecisionForRecording(getDatabase(), recording)),
    },
    setCloudAiForMeeting: {
      args: [id, z.boolean()],
      run: valueOr(
        { ok: false },
        forUser((db, userId, id, isOn) => ({
          ok: !isMeetingOfAnotherUser(db, userId, id) && setMeetingCloudAiChoice(db, id, isOn),
        })),
      ),
    },
    checkStillActive: isCallStillActive,
    getLocalModeHint: {
      args: [id],
      run: valueOr('unknown', forUser(resolveMeetingLocalModeHint)),
    },
  })
}

/**
 * What was typed in a meeting of which nothing was recorded is offered for the next one, and stays stored until then.
 */
function findUnstartedMeeting(db: Db, userId: UserId, page: ShellPage): UnstartedMeeting | null {
  // Takes the first meeting that is free for this page. With A held by window 1 and B by nobody,
  // window 2 is offered B; once window 1 is destroyed, A is free again.
  const meeting = listUnstartedMeetings(db, userId).find(({ id }) => {
    const holder = holders.get(id)
    return !holder || holder === page || holder.isDestroyed()
  })
  if (!meeting) return null
  const { id } = meeting
  // The claim is made in the same synchronous run as the search, so two windows that ask at nearly
  // the same time cannot both get this meeting.
  holders.set(id, page)
  // The title comes from the recovery context and the notes from the database. Either may be
  // missing, and then reads as an empty string.
  const title = readRecoverMeetingContext(db, getOwnFolder('recordings'), userId, id)?.title ?? ''
  return { id, title, notes: getMeetingNotes(db, id)?.raw_content ?? '' }
}

function startMeetingInWindow(db: Db, page: ShellPage, options: MeetingStartOptions = {}): MeetingRow {
  const userId = getCurrentUserId()
  // The list is read again, so an id that is not among this user's unstarted meetings matches
  // nothing, and the meeting simply starts without earlier notes.
  const unstarted = userId && options.unstartedId ? listUnstartedMeetings(db, userId) : []
  const continued = unstarted.find(({ id }) => id === options.unstartedId)
  // Both steps share one transaction, so a failed takeover does not leave a new row behind without
  // the notes. The row comes first because the takeover needs its id.
  const row = transaction(db, () => {
    const row = startMeetingRow(db, options)
    if (continued) continueUnstartedMeeting(db, continued.id, row.id)
    return row
  })
  // If nothing gets recorded in this meeting either, this entry keeps it from being offered to
  // another window while this one is open.
  holders.set(row.id, page)
  if (continued) {
    // Cleaning up waits until the transaction is through, because a rollback would bring back
    // neither the map entry nor the backup.
    holders.delete(continued.id)
    discardTurnsBackup(getOwnFolder('recordings'), continued.id)
  }
  return row
}
