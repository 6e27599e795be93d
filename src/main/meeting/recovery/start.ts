/*
 * Closes meetings that ended without a Stop, tells the person when their sound can be recovered,
 * and answers the page's recovery calls. Starting it serves those calls and sets up two listeners,
 * one for a change of user and one for interrupted recordings. Both lead to closeAsFailed, and a
 * notice follows when a WAV with sound is found. After start-up, a sweep removes the backups of
 * meetings that are saved or have no row. The start time is what separates meetings of this run
 * from those of earlier ones.
 */
import { readdir } from 'node:fs/promises'
import { type MeetingRow, meetingRecovery } from '@bridge/namespaces/meeting'
import { turnsBackup } from '@bridge/namespaces/transcript'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import {
  getMeetingSession,
  isMeetingOfAnotherUser,
  listOpenMeetings,
  updateMeetingSession,
} from '@main/database/meetings/meeting-sessions'
import { isMeetingSaved } from '@main/database/meetings/save-queue'
import type { Db } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { combineStops, isQuitting, type Service } from '@main/lifecycle'
import { showNotification } from '@main/notifications'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { onRecordingInterrupted } from '@main/recording/state'
import { findWavWithSound } from '@main/recording/wav/files'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { mainText } from '@main/strings'
import { errorCode } from '@shared/errors'
import type { UserId } from '@shared/ids'
import * as z from 'zod'
import { leaveNotesWithoutSound } from '../rows'
import { meetingIdOfFile } from './files'
import { findMeetingEnd, findMeetingForRecordingSession, readRecoverMeetingContext } from './find-meeting'
import { finishRecoveredMeeting } from './finish'
import { saveMeetingLiveState } from './live-state'
import { discardTurnsBackup, loadTurnsBackup, saveTurnsBackup } from './turns-backup'

/** Anything else is refused like an invalid id. */
const text = z.string().catch('')

export function startMeetingRecovery({ recordings }: { recordings: LocalRecordings }): Required<Service> {
  const folder = getOwnFolder('recordings')
  // Taken once for the whole run. Without it, a change of user later on would also close a meeting
  // that was begun in this run.
  const startedAt = Date.now()
  serveRecovery(folder, recordings)
  return {
    afterStartUp: () => sweepFinishedMeetings(getDatabase(), folder),
    stop: combineStops(
      onUserChanged((userId) => {
        // A sign-out arrives here without a user, and then there is nobody whose meetings could be
        // closed.
        if (!userId) return
        runInBackground('[recover-meeting] closing the meetings of earlier runs', async () =>
          closeMeetingsOfEarlierRuns(getDatabase(), folder, userId, startedAt),
        )
      }),
      onRecordingInterrupted(({ meetingSessionId, reason }) => {
        // During a quit the meeting is left as it is. If it is still open at the next run,
        // closeMeetingsOfEarlierRuns takes it up.
        if (!meetingSessionId || isQuitting()) return
        // After 'renderer-navigated' the page is still shown, so the meeting is closed without a
        // notice.
        runInBackground('[recover-meeting] closing an interrupted meeting', async () =>
          closeInterruptedMeeting(getDatabase(), folder, meetingSessionId, reason === 'renderer-navigated'),
        )
      }),
    ),
  }
}

function serveRecovery(folder: string, { busy }: LocalRecordings): void {
  serve(meetingRecovery, {
    saveLiveState: {
      args: [text, z.looseObject({}).catch({})],
      // The user is looked up at each call, so a change of user takes effect without serving
      // again.
      run: (_, id, patch) => saveMeetingLiveState(folder, id, getCurrentUserId(), patch),
    },
    getRecoverContext: {
      args: [text],
      run: (_, sessionId) => readRecoverMeetingContext(getDatabase(), folder, getCurrentUserId(), sessionId),
    },
    findEnd: {
      args: [text],
      run: (_, id) => findMeetingEnd(getDatabase(), folder, getCurrentUserId(), id),
    },
    finishRecover: {
      args: [text],
      run: (_, jobId) => finishRecoveredMeeting(getDatabase(), busy, getCurrentUserId(), folder, jobId),
    },
  })
  serve(turnsBackup, {
    saveTurns: { args: [text, z.string()], run: (_, id, turnsJson) => saveTurnsBackup(folder, id, turnsJson) },
    loadTurns: { args: [text], run: valueOr(null, (_, id) => loadTurnsBackup(folder, ownMeetingIdOf(id))) },
    discardTurns: { args: [text], run: (_, id) => discardTurnsBackup(folder, ownMeetingIdOf(id)) },
  })
}

/** Recovery knows a meeting by the id of its WAV. Another user's meeting gives an invalid id. */
function ownMeetingIdOf(id: string): string {
  const db = getDatabase()
  const userId = getCurrentUserId()
  // Recovery may pass 'wav1', which becomes 'm1'. An id that matches no recording session is taken
  // as the meeting's own.
  const meetingId = findMeetingForRecordingSession(db, id)?.id ?? id
  // The empty id fails the session check in the backup functions, so loading gives null and
  // discarding deletes nothing.
  return userId && isMeetingOfAnotherUser(db, userId, meetingId) ? '' : meetingId
}

/** The words of a meeting that was saved or discarded must not stay readable here. A crash can leave them behind. */
async function sweepFinishedMeetings(db: Db, folder: string): Promise<void> {
  // The folder may not exist yet, and then there is nothing to sweep. Other errors are passed on,
  // so an unreadable folder is not mistaken for an empty one.
  const names = await readdir(folder).catch((error) => (errorCode(error) === 'ENOENT' ? [] : Promise.reject(error)))
  // A meeting can have two files, such as transcript-m1.json and live-state-m1.json. The set
  // handles its id once, and names that give no meeting id are skipped.
  for (const id of new Set(names.flatMap((name) => meetingIdOfFile(name) ?? []))) {
    // A missing row means the meeting was discarded. Removing the turns backup takes the live
    // state along.
    if (!getMeetingSession(db, id) || isMeetingSaved(db, id)) discardTurnsBackup(folder, id)
  }
}

/** Closes the user's meetings that an earlier run left open, so each is announced once. */
export function closeMeetingsOfEarlierRuns(db: Db, folder: string, userId: UserId, runStartedAt: number): void {
  const meetings = listOpenMeetings(db, userId, runStartedAt)
  // Closing sets the status to failed, so the next call no longer lists these meetings as open.
  for (const meeting of meetings) closeAsFailed(db, folder, meeting)
  // One notice stands for the whole list, however many meetings have sound.
  if (meetings.some((meeting) => hasSound(folder, meeting))) showRecoverableMeetingNotice()
}

/** For a meeting whose page is gone. After a reload the page itself says so. */
function closeInterruptedMeeting(db: Db, folder: string, meetingId: string, isPageStillShown: boolean): void {
  const meeting = getMeetingSession(db, meetingId)
  // A meeting that was stopped or closed in the meantime keeps its status, and one without a row
  // is passed over here too.
  if (meeting?.status !== 'recording' && meeting?.status !== 'paused') return
  closeAsFailed(db, folder, meeting)
  if (!isPageStillShown && hasSound(folder, meeting)) showRecoverableMeetingNotice()
}

function closeAsFailed(db: Db, folder: string, { id, processing_scope: scope }: MeetingRow): void {
  updateMeetingSession(db, id, { status: 'failed' })
  // The sound of a cloud meeting may also be in the browser's backup, or in the cloud.
  if (scope === 'local') leaveNotesWithoutSound(db, folder, id)
}

function hasSound(folder: string, { recording_session_id: sessionId }: MeetingRow): boolean {
  // Without a recording session there is no WAV to look for. The search is limited to files of the
  // 'active' kind.
  return sessionId !== null && findWavWithSound(folder, sessionId, 'active') !== null
}

function showRecoverableMeetingNotice(): void {
  showNotification(mainText('recoverableMeetingTitle'), mainText('recoverableMeetingBody'), { navigate: '/meeting' })
}
