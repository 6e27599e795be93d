import { meeting } from '@bridge/namespaces/meeting'
import { meetingSessions } from '@bridge/namespaces/meeting-sessions'
import { count, id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/meeting'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import {
  isMeetingOfAnotherUser,
  listMeetingSessions,
  resolveMeetingLocalModeHint,
  setMeetingCloudAiChoice,
} from '@main/database/meetings/meeting-sessions'
import { listRecoveryEntries } from '@main/database/meetings/save-queue'
import { isNoUser, successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { requireUserId } from '@main/session'
import { DAY } from '@shared/time/durations'
import * as z from 'zod'
import { CLOUD_AI_REFUSED, cloudAiDecisionForRecording } from './cloud-ai'
import { changeStatus, discardMeeting, forgetCloudMeeting, stopMeeting } from './rows'
import { findUnstartedMeeting, startMeetingInWindow } from './unstarted'

const DEFAULT_LIST_LIMIT = 200

const optionalText = z.string().optional().catch(undefined)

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
      run: (page, options) => startMeetingInWindow(getDatabase(), page, options),
    },
    findUnstarted: (page) => findUnstartedMeeting(getDatabase(), requireUserId(), page),
    stop: { args: [optionalText, optionalText], run: (page, id, outcome) => stopMeeting(page, id, outcome) },
    pause: {
      args: [optionalText],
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
    getLocalModeHint: {
      args: [id],
      run: valueOr('unknown', forUser(resolveMeetingLocalModeHint)),
    },
  })
}
