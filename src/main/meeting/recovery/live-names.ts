import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { carryLiveSpeakerNames } from '@shared/speakers/carry-names'
import { speakerLabelText } from '@shared/speakers/labels'
import { cleanSpeakerName, readSpeakerNames, speakerNameFor } from '@shared/speakers/names'
import { hasSpeakerOverride } from '@shared/speakers/segment-speakers'
import { SECOND } from '@shared/time/durations'
import { lengthOf, overlapOf, type TimeSpan } from '@shared/time/spans'
import type { BackedUpTurn } from './turns-backup'

/**
 * Puts the names given during a meeting on the transcript that was made from its sound afterwards, by who spoke when.
 * A label's name goes to the speaker who has most of its time. A name typed on one turn, and every name when no
 * speakers were found, goes to the lines of that turn. What the person has named since stays.
 */
export function withLiveNames(file: StagingTranscript, turns: BackedUpTurn[], liveNames: Record<string, string>) {
  const live = turns.map((turn) => ({ ...turn, start: turn.startMs / SECOND, end: turn.endMs / SECOND }))
  const carried = readSpeakerNames(carryLiveSpeakerNames(live, file.segments, liveNames))
  const applied = new Set(Object.values(carried))
  const namesByKey = readSpeakerNames(liveNames)

  const segments = file.segments.map((segment) => {
    const turn = hasSpeakerOverride(segment) ? undefined : findMainTurn(live, segment)
    const hasSpeaker = speakerLabelText(segment.speaker) !== null
    const name = cleanSpeakerName(turn?.speakerOverride) || (!hasSpeaker && speakerNameFor(namesByKey, turn?.speaker))
    if (!name) return segment
    applied.add(name)
    return { ...segment, speakerOverride: name }
  })
  return { file: { ...file, segments, speakerNames: { ...carried, ...file.speakerNames } }, namesApplied: applied.size }
}

/** The two transcripts cut the speech differently, so half of the shorter one counts as the same words. */
function findMainTurn<Turn extends TimeSpan>(turns: Turn[], segment: TranscriptSegment): Turn | undefined {
  const matching = turns.filter((turn) => overlapOf(turn, segment) > Math.min(lengthOf(turn), lengthOf(segment)) / 2)
  return matching.sort((a, b) => overlapOf(b, segment) - overlapOf(a, segment))[0]
}
