import { meeting } from '@bridge/namespaces/meeting'
import { id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/meeting'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import {
  isMeetingOfAnotherUser,
  resolveMeetingLocalModeHint,
  setMeetingCloudAiChoice,
} from '@main/database/meetings/meeting-sessions'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import * as z from 'zod'
import { CLOUD_AI_REFUSED, cloudAiDecisionForRecording } from './cloud-ai'

export function serveMeeting(): void {
  serve(meeting, {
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
      run: valueOr(
        'unknown',
        forUser((db, _, id) => resolveMeetingLocalModeHint(db, id)),
      ),
    },
  })
}
