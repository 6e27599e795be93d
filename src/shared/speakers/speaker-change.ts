import { sameSpeakerLabel } from './labels'
import { effectiveSegmentSpeaker, type SegmentSpeaker, withoutSpeakerOverride } from './segment-speakers'

export type SegmentSpeakerChange =
  | { kind: 'speaker'; label: string; name: string }
  /** A name typed for these lines alone. */
  | { kind: 'name'; name: string }
  | { kind: 'revert' }

interface SegmentSpeakerChangeOptions {
  /** Changes line `from` and every later line of the same speaker, in place of `from` to `through`. */
  laterSameSpeaker?: boolean
}

interface SpokenWord {
  speaker?: string | null
  /** The speaker before a change by hand; null when the word had none. */
  originalSpeaker?: string | null
}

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
