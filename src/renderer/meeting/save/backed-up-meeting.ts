import { desktop } from '@renderer/lib/desktop'
import { getLiveUnsentRanges, storeLiveUnsentRanges } from '@renderer/lib/upload/unsent-ranges'
import { isNonEmptyText } from '@shared/json'
import { DAY } from '@shared/time/durations'
import { type SavedTurn, type SavePipelineInput, transcriptTextOf } from './input'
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

/**
 * The backup of the turns is some seconds behind the sound, so the cloud transcribes the rest. It ends the stretch with
 * the sound.
 */
export async function markEndAsUnheard(streamingSessionId: string, turns: readonly SavedTurn[]): Promise<void> {
  const lastTurn = turns.at(-1)
  if (!lastTurn) return
  const startMs = Math.round(lastTurn.endMs)
  const earlier = (await getLiveUnsentRanges(streamingSessionId))?.filter((range) => range.startMs < startMs) ?? []
  await storeLiveUnsentRanges(streamingSessionId, [{ startMs, endMs: startMs + DAY }, ...earlier])
}
