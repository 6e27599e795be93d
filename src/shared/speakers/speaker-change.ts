/** Gives lines another speaker by hand, and undoes that. The rules are those of the cloud service. */
import { firstIndex } from '../binary-search'
import { sameSpeakerLabel } from './labels'
import { effectiveSegmentSpeaker, type SegmentSpeaker, withoutSpeakerOverride } from './segment-speakers'

export type SegmentSpeakerChange =
  | { kind: 'speaker'; label: string; name: string }
  /** A name typed for these lines alone. */
  | { kind: 'name'; name: string }
  | { kind: 'revert' }

export interface SegmentSpeakerChangeOptions {
  /** Changes line `from` and every later line of the same speaker, in place of `from` to `through`. */
  laterSameSpeaker?: boolean
}

export interface TimeWindow {
  start: number
  end: number
}

interface SpokenWord extends TimeWindow {
  speaker?: string | null
  /** The speaker before a change by hand; null when the word had none. */
  originalSpeaker?: string | null
}

/** Times that differ by more than this factor are in different units. */
const OTHER_UNIT_FACTOR = 200

/** The indexes of the lines that a change reaches. */
export function segmentSpeakerTargets(
  segments: readonly SegmentSpeaker[],
  from: number,
  through: number,
  laterSameSpeaker = false,
): number[] {
  const first = segments[from]
  if (!first) return []
  const speaker = effectiveSegmentSpeaker(first)
  const isReached = (segment: SegmentSpeaker, index: number) =>
    laterSameSpeaker ? index === from || sameSpeakerLabel(effectiveSegmentSpeaker(segment), speaker) : index <= through
  return segments.flatMap((segment, index) => (index >= from && segment && isReached(segment, index) ? index : []))
}

/** For a transcript whose words are one list beside its lines. A word belongs to the line that holds its middle. */
export function applySegmentSpeakerChange<Segment extends SegmentSpeaker & TimeWindow, Word extends SpokenWord>(
  segments: readonly Segment[],
  words: readonly Word[] | null,
  from: number,
  through: number,
  change: SegmentSpeakerChange,
  { laterSameSpeaker }: SegmentSpeakerChangeOptions = {},
): { segments: Segment[]; words: Word[] | null } {
  const targets = new Set(segmentSpeakerTargets(segments, from, through, laterSameSpeaker))
  const windows = segments.filter((_, index) => targets.has(index)).sort((a, b) => a.start - b.start)
  const scale = wordToSegmentScale(segments, words ?? [])
  const isReached = ({ start, end }: Word) => findWindow(windows, ((start + end) / 2) * scale) !== null
  return {
    segments: segments.map((segment, index) => (targets.has(index) ? changeSegment(segment, change) : segment)),
    words: words?.map((word) => (isReached(word) ? changeWord(word, change) : word)) ?? null,
  }
}

/** For a transcript whose lines hold their words. A word follows its line, because word times are rough. */
export function applySegmentSpeakerChangeToNestedWords<Segment extends SegmentSpeaker & { words?: SpokenWord[] }>(
  segments: readonly Segment[],
  from: number,
  through: number,
  change: SegmentSpeakerChange,
  { laterSameSpeaker }: SegmentSpeakerChangeOptions = {},
): { segments: Segment[]; words: null } {
  const targets = new Set(segmentSpeakerTargets(segments, from, through, laterSameSpeaker))
  const changed = segments.map((segment, index) => {
    if (!targets.has(index)) return segment
    const words = segment.words?.map((word) => changeWord(word, change))
    return { ...changeSegment(segment, change), ...(words && { words }) }
  })
  return { segments: changed, words: null }
}

/** The window that holds `time`, ends included; of two that do, the later. `windows` are sorted by start. */
export function findWindow<Window extends TimeWindow>(windows: readonly Window[], time: number): Window | null {
  const after = firstIndex(windows, ({ start }) => start > time)
  return [windows[after - 1], windows[after - 2]].find((window) => window && time <= window.end) ?? null
}

/** The factor that brings word times into the unit of the lines: either can be in seconds or milliseconds. */
export function wordToSegmentScale(
  segments: readonly Partial<TimeWindow>[],
  words: readonly Partial<TimeWindow>[],
): number {
  const [segmentsEnd, wordsEnd] = [latestEnd(segments), latestEnd(words)]
  if (segmentsEnd > 0 && wordsEnd > segmentsEnd * OTHER_UNIT_FACTOR) return 1 / 1000
  if (wordsEnd > 0 && segmentsEnd > wordsEnd * OTHER_UNIT_FACTOR) return 1000
  return 1
}

function latestEnd(rows: readonly Partial<TimeWindow>[]): number {
  return rows.reduce((latest, { start, end }) => Math.max(latest, Number(end ?? start) || 0), 0)
}

function changeSegment<Segment extends SegmentSpeaker>(segment: Segment, change: SegmentSpeakerChange): Segment {
  const plain = withoutSpeakerOverride(segment)
  if (change.kind === 'revert') return plain
  if (change.kind === 'name') return { ...plain, speakerOverride: change.name }
  return { ...plain, speakerOverride: change.name, speakerOverrideLabel: change.label }
}

/** Starts from the word as the engine gave it, so that one undo is enough after several changes. */
function changeWord<Word extends SpokenWord>(word: Word, change: SegmentSpeakerChange): Word {
  const original = restoreWord(word)
  if (change.kind !== 'speaker') return original
  return { ...original, speaker: change.label, originalSpeaker: original.speaker ?? null }
}

function restoreWord<Word extends SpokenWord>(word: Word): Word {
  if (word.originalSpeaker === undefined) return word
  const restored: Word = { ...word, speaker: word.originalSpeaker }
  if (word.originalSpeaker === null) delete restored.speaker
  delete restored.originalSpeaker
  return restored
}
