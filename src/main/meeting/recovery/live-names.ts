import { units } from '@node/speech/text-units'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { carryLiveSpeakerNames } from '@shared/speakers/carry-names'
import { speakerLabelText } from '@shared/speakers/labels'
import { cleanSpeakerName, readSpeakerNames, speakerNameFor } from '@shared/speakers/names'
import { hasSpeakerOverride } from '@shared/speakers/segment-speakers'
import { SECOND } from '@shared/time/durations'
import { lengthOf, overlapOf, type TimeSpan } from '@shared/time/spans'
import type { BackedUpTurn } from './turns-backup'

/** The first words after a pause may be heard live as if they had been said in it. */
const LIVE_TIMES_TOLERANCE_SEC = 5

type LiveTurn = BackedUpTurn & TimeSpan

/**
 * Puts the names given during a meeting on the transcript that was made from its sound afterwards, by who spoke when.
 * A label's name goes to the speaker who has most of its time. A name typed on one turn, and every name when no
 * speakers were found, goes to the lines of that turn. What the person has named since stays.
 */
export function withLiveNames(file: StagingTranscript, turns: BackedUpTurn[], liveNames: Record<string, string>) {
  const live: LiveTurn[] = turns.map((turn) => ({ ...turn, start: turn.startMs / SECOND, end: turn.endMs / SECOND }))
  const carried = readSpeakerNames(carryLiveSpeakerNames(live, file.segments, liveNames))
  const applied = new Set(Object.values(carried))
  const namesByKey = readSpeakerNames(liveNames)

  const turnsOfSegments = matchTurns(live, file.segments)
  const segments = file.segments.map((segment) => {
    const turn = hasSpeakerOverride(segment) ? undefined : turnsOfSegments.get(segment)
    const hasSpeaker = speakerLabelText(segment.speaker) !== null
    const name = cleanSpeakerName(turn?.speakerOverride) || (!hasSpeaker && speakerNameFor(namesByKey, turn?.speaker))
    if (!name) return segment
    applied.add(name)
    return { ...segment, speakerOverride: name }
  })
  return { file: { ...file, segments, speakerNames: { ...carried, ...file.speakerNames } }, namesApplied: applied.size }
}

/** By their times. A turn that got a name, and has no line at its time, goes to the nearest free line with its words. */
function matchTurns(turns: LiveTurn[], segments: TranscriptSegment[]): Map<TranscriptSegment, LiveTurn> {
  const matches = new Map<TranscriptSegment, LiveTurn>()
  for (const segment of segments) {
    const turn = findMainTurn(turns, segment)
    if (turn) matches.set(segment, turn)
  }
  const matched = new Set(matches.values())
  for (const turn of turns.filter((each) => each.speakerOverride && !matched.has(each))) {
    const distanceTo = ({ start, end }: TimeSpan) => Math.max(0, start - turn.end, turn.start - end)
    const [nearest] = segments
      .filter((each) => !matches.has(each) && distanceTo(each) <= LIVE_TIMES_TOLERANCE_SEC && hasWordsOf(each, turn))
      .sort((a, b) => distanceTo(a) - distanceTo(b))
    if (nearest) matches.set(nearest, turn)
  }
  return matches
}

/** Half of them are enough, since live text may be garbled. */
function hasWordsOf(segment: TranscriptSegment, turn: LiveTurn): boolean {
  const said = new Set(units(segment.text).map(({ key }) => key))
  const words = units(turn.text)
  const common = words.filter(({ key }) => said.has(key)).length
  return common > 0 && common >= words.length / 2
}

/** The two transcripts cut the speech differently, so half of the shorter one counts as the same words. */
function findMainTurn(turns: LiveTurn[], segment: TranscriptSegment): LiveTurn | undefined {
  const matching = turns.filter((turn) => overlapOf(turn, segment) > Math.min(lengthOf(turn), lengthOf(segment)) / 2)
  return matching.sort((a, b) => overlapOf(b, segment) - overlapOf(a, segment))[0]
}
