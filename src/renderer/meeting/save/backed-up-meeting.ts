import { desktop } from '@renderer/lib/desktop'
import { isNonEmptyText } from '@shared/json'
import { type SavePipelineInput, transcriptTextOf } from './input'
import { readTurns } from './row-input'

/** What the main process kept of a meeting that never reached its Stop, by the id of the meeting or of its WAV. */
export async function readBackedUpMeeting(sessionId: string): Promise<Partial<SavePipelineInput>> {
  const meeting = await desktop.meeting.getRecoverContext(sessionId)
  if (!meeting) return {}
  const { title, ...idAndNames } = meeting
  const transcriptTurns = readTurns(await desktop.transcript.loadTurns(meeting.meetingSessionId))
  const namedTurns = transcriptTurns.flatMap((turn) =>
    'speakerOverride' in turn && isNonEmptyText(turn.speakerOverride) ? [[turn.turnOrder, turn.speakerOverride]] : [],
  )
  return {
    ...idAndNames,
    ...(title && { title }),
    transcriptTurns,
    transcriptText: transcriptTextOf(transcriptTurns),
    speakerOverrides: Object.fromEntries(namedTurns),
  }
}
