/** What a trim leaves out of a text that is stored whole. */
import { joinWords } from '@node/speech/words/word-rules'
import type { CloudTranscriptSegment, TranscriptTrim } from '@shared/cloud/transcripts'
import { effectiveSegmentSpeaker } from '@shared/speakers/segment-speakers'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'

type KeptRange = Pick<TranscriptTrim, 'startSec' | 'endSec'>

interface CutText {
  before: CloudTranscriptSegment[]
  kept: CloudTranscriptSegment[]
  after: CloudTranscriptSegment[]
  /** The cut went through a line, so its two parts belong together. */
  joinsBefore: boolean
  joinsAfter: boolean
}

export function cutText(segments: readonly CloudTranscriptSegment[], { startSec, endSec }: KeptRange): CutText {
  const [start, end] = [startSec * SECOND, endSec * SECOND]
  const cut: CutText = { before: [], kept: [], after: [], joinsBefore: false, joinsAfter: false }
  for (const segment of segments) {
    const isInside = segment.start >= start && segment.end <= end
    if (segment.end <= start) cut.before.push(segment)
    else if (segment.start >= end) cut.after.push(segment)
    // Without the times of its words a line cannot be divided.
    else if (isInside || !segment.words?.length) cut.kept.push(segment)
    else {
      const head = partOf(segment, (middle) => middle < start)
      const kept = partOf(segment, (middle) => middle >= start && middle < end)
      const tail = partOf(segment, (middle) => middle >= end)
      cut.before.push(...head)
      cut.kept.push(
        ...kept.map((line) => ({ ...line, start: Math.max(line.start, start), end: Math.min(line.end, end) })),
      )
      cut.after.push(...tail)
      if (head.length > 0 && kept.length > 0) cut.joinsBefore = true
      if (tail.length > 0 && kept.length > 0) cut.joinsAfter = true
    }
  }
  return cut
}

/** Most trims cut off nothing but silence. */
export function cutsOffWords(segments: readonly CloudTranscriptSegment[], range: KeptRange): boolean {
  const { before, after } = cutText(segments, range)
  return before.length + after.length > 0
}

/** What such a chapter says may be of the words that were cut off. */
export function losesWords(
  { start, end }: TimeSpan,
  { before, after }: CutText,
  { startSec, endSec }: KeptRange,
): boolean {
  const losesFirst = start < startSec && before.some((line) => line.end > start * SECOND)
  return losesFirst || (end > endSec && after.some((line) => line.start < end * SECOND))
}

/** The whole text, after the part that is shown was changed. */
export function uncutText(
  whole: readonly CloudTranscriptSegment[],
  range: KeptRange,
  changed: readonly CloudTranscriptSegment[],
): CloudTranscriptSegment[] {
  const { before, after, joinsBefore, joinsAfter } = cutText(whole, range)
  const start = joinsBefore ? joinLists(before, changed) : [...before, ...changed]
  return joinsAfter ? joinLists(start, after) : [...start, ...after]
}

/** The words whose middle is where `isKept` says, as a line of their own. */
function partOf(segment: CloudTranscriptSegment, isKept: (middle: Milliseconds) => boolean): CloudTranscriptSegment[] {
  const words = segment.words?.filter((word) => isKept((word.start + word.end) / 2)) ?? []
  const [first, last] = [words[0], words.at(-1)]
  if (!first || !last) return []
  // Where the line itself begins or ends, it does so at its own time, and is as it was when its parts are joined again.
  const start = first === segment.words?.[0] ? segment.start : first.start
  const end = last === segment.words?.at(-1) ? segment.end : last.end
  return [{ ...segment, text: joinWords(words), start, end, words }]
}

function joinLists(
  first: readonly CloudTranscriptSegment[],
  second: readonly CloudTranscriptSegment[],
): CloudTranscriptSegment[] {
  const [head, tail] = [first.at(-1), second[0]]
  // Somebody may have given a part to another speaker meanwhile.
  if (!head || !tail || effectiveSegmentSpeaker(head) !== effectiveSegmentSpeaker(tail)) return [...first, ...second]
  const joined = {
    ...head,
    text: joinWords([head, tail]),
    end: tail.end,
    words: [...(head.words ?? []), ...(tail.words ?? [])],
  }
  return [...first.slice(0, -1), joined, ...second.slice(1)]
}
