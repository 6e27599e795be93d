import { meeting } from '@bridge/namespaces/meeting'
import {
  isMeetingOfAnotherUser,
  resolveMeetingLocalModeHint,
  setMeetingCloudAiChoice,
} from '@main/database/meetings/meeting-sessions'
import { answerOr, ownAnswerOr } from '@main/database/replies'
import { serve } from '@main/serve'
import { CLOUD_AI_REFUSED, cloudAiDecisionForRecording } from './cloud-ai'

export function serveMeeting(): void {
  serve(meeting, {
    cloudAiDecision: (_, recording) =>
      answerOr(CLOUD_AI_REFUSED, meeting.cloudAiDecision, (db) => cloudAiDecisionForRecording(db, recording)),
    setCloudAiForMeeting: (_, id, isOn) => ({
      ok: ownAnswerOr(
        false,
        meeting.setCloudAiForMeeting,
        (db, userId) => !isMeetingOfAnotherUser(db, userId, id) && setMeetingCloudAiChoice(db, id, isOn === true),
      ),
    }),
    getLocalModeHint: (_, id) =>
      ownAnswerOr('unknown', meeting.getLocalModeHint, (db) => resolveMeetingLocalModeHint(db, id)),
  })
}
