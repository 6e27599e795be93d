import { meetingRecovery } from '@bridge/namespaces/meeting'
import { turnsBackup } from '@bridge/namespaces/transcript'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { getOwnFolder } from '@main/files/own-folders'
import { combineStops, isQuitting, type Service } from '@main/lifecycle'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { onRecordingInterrupted } from '@main/recording/state'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import * as z from 'zod'
import { findMeetingForRecordingSession, readRecoverMeetingContext } from './find-meeting'
import { finishRecoveredMeeting } from './finish'
import { closeInterruptedMeeting, closeMeetingsOfEarlierRuns } from './interrupted'
import { saveMeetingLiveState } from './live-state'
import { sweepFinishedMeetings } from './sweep'
import { discardTurnsBackup, loadTurnsBackup, saveTurnsBackup } from './turns-backup'

/** Anything else is refused like an invalid id. */
const text = z.string().catch('')

export function startMeetingRecovery({ recordings }: { recordings: LocalRecordings }): Required<Service> {
  const folder = getOwnFolder('recordings')
  const startedAt = Date.now()
  serveRecovery(folder, recordings)
  return {
    afterStartUp: () => sweepFinishedMeetings(getDatabase(), folder),
    stop: combineStops(
      onUserChanged((userId) => {
        if (!userId) return
        runInBackground('[recover-meeting] closing the meetings of earlier runs', async () =>
          closeMeetingsOfEarlierRuns(getDatabase(), folder, userId, startedAt),
        )
      }),
      onRecordingInterrupted(({ meetingSessionId, reason }) => {
        if (!meetingSessionId || isQuitting()) return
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
      run: (_, id, patch) => saveMeetingLiveState(folder, id, getCurrentUserId(), patch),
    },
    getRecoverContext: {
      args: [text],
      run: (_, sessionId) => readRecoverMeetingContext(getDatabase(), folder, getCurrentUserId(), sessionId),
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
  const meetingId = findMeetingForRecordingSession(db, id)?.id ?? id
  return userId && isMeetingOfAnotherUser(db, userId, meetingId) ? '' : meetingId
}
