/** What the menu on a paragraph's speaker offers, and which lines a choice changes. */
import type { LinesToChange } from '@renderer/lib/reader/change-line-speaker'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import type { SegmentSpeakerChange } from '@shared/speakers/speaker-change'
import type { Milliseconds } from '@shared/time/durations'

export interface LineRange {
  from: number
  through: number
}

/** `run`: also the paragraphs that follow without another speaker between them. `later`: all that follow. */
export type SpeakerScope = 'paragraph' | 'run' | 'later'

interface ParagraphScopes {
  run: LineRange | null
  later: boolean
}

export interface SpeakerChoice {
  key: string
  name: string
  group: 'speakers' | 'people'
  change: SegmentSpeakerChange
  /** Of one that was picked lately; the lowest is the latest. */
  recentRank?: number
}

/** The lines whose middle lies in the span. A span without any is part of one long line. */
export function segmentRangeForSpan(
  segments: readonly CloudTranscriptSegment[],
  start: Milliseconds,
  end: Milliseconds,
): LineRange | null {
  const last = Math.max(start, end)
  const isInside = (line: CloudTranscriptSegment) => {
    const middle = (line.start + Math.max(line.start, line.end || 0)) / 2
    return middle >= start && middle <= last
  }
  const from = segments.findIndex(isInside)
  if (from >= 0) return { from, through: segments.findLastIndex(isInside) }
  const around = segments.findIndex((line) => line.start <= start && Math.max(line.start, line.end || 0) >= start)
  return around >= 0 ? { from: around, through: around } : null
}

/** `shown` has the speaker of each paragraph. */
export function paragraphScopes(
  shown: readonly unknown[],
  rangeOf: (paragraph: number) => LineRange | null,
  index: number,
): ParagraphScopes {
  const own = rangeOf(index)
  if (!own) return { run: null, later: false }
  const next = shown.findIndex((speaker, at) => at > index && speaker !== shown[index])
  const runEnd = next < 0 ? shown.length - 1 : next - 1
  const end = runEnd > index ? rangeOf(runEnd) : null
  return {
    run: end && { from: own.from, through: Math.max(own.through, end.through) },
    later: shown.lastIndexOf(shown[index]) > runEnd,
  }
}

export function requestForScope(
  own: LineRange,
  { run, later }: ParagraphScopes,
  scope: SpeakerScope,
  change: SegmentSpeakerChange,
): LinesToChange {
  if (scope === 'later' && later) return { ...own, change, laterSameSpeaker: true }
  return { ...(scope === 'run' && run ? run : own), change }
}

export function groupSpeakerChoices(choices: readonly SpeakerChoice[], currentKey: string | null, filter = '') {
  const typed = filter.trim().toLowerCase()
  const matching = (list: SpeakerChoice[]) => list.filter(({ name }) => name.toLowerCase().includes(typed))
  const recent = choices
    .filter(({ key, recentRank }) => recentRank !== undefined && key !== currentKey)
    .sort((a, b) => (a.recentRank ?? 0) - (b.recentRank ?? 0))
  const others = (group: SpeakerChoice['group']) =>
    choices.filter((choice) => choice.group === group && !recent.includes(choice))
  return { recent: matching(recent), speakers: matching(others('speakers')), people: matching(others('people')) }
}
