/** A transcript as the reader shows it: its words, grouped into lines and paragraphs. */

import { groupWordsIntoParagraphs } from '@renderer/lib/transcript/paragraphs'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { placeWords } from '@shared/recordings/word-places'
import { effectiveSegmentSpeaker, hasSpeakerOverride } from '@shared/speakers/segment-speakers'
import { separatorBetween } from '@shared/text/transcript-find'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const UNKNOWN_LENGTH = 5 * SECOND

export interface SpokenWord {
  text: string
  start: Milliseconds
  end: Milliseconds
  speaker: string | null
  /** The segment that it belongs to. */
  segment: number
  /** False for a word whose time is only its share of the segment's. */
  isTimed: boolean
  /** A blank stands between it and the word before. */
  isSpaced: boolean
}

/** What is marked while it is spoken: a segment, or as much of it as stands in one paragraph. */
export interface TranscriptLine {
  index: number
  start: Milliseconds
  /** Places in the whole list of words. */
  first: number
  last: number
  words: SpokenWord[]
  isTimed: boolean
}

export interface TranscriptParagraph {
  speaker: string | null
  start: Milliseconds
  end: Milliseconds
  characters: number
  lines: TranscriptLine[]
}

export interface TranscriptLayout {
  words: SpokenWord[]
  lines: TranscriptLine[]
  paragraphs: TranscriptParagraph[]
}

type Transcript = Pick<TranscriptDetail, 'segments' | 'words'>

const layouts = new WeakMap<Transcript['segments'], TranscriptLayout>()

/** Made once for each text, however many parts of the page ask for it. */
export function layOutTranscript(transcript: Transcript): TranscriptLayout {
  const layout = layouts.get(transcript.segments) ?? createLayout(transcript)
  layouts.set(transcript.segments, layout)
  return layout
}

/** As the page shows it. */
export function lineText({ words }: TranscriptLine): string {
  return words.map(({ text, isSpaced }, index) => (isSpaced && index > 0 ? ` ${text}` : text)).join('')
}

function createLayout(detail: Transcript): TranscriptLayout {
  const words = segmentsWithWords(detail).flatMap(toSpokenWords)
  const lines: TranscriptLine[] = []
  const paragraphs = groupWordsIntoParagraphs(words).map(({ speaker, words, firstWord }) => {
    const own = splitIntoLines(words, firstWord, lines.length)
    lines.push(...own)
    return {
      speaker,
      start: words[0]?.start ?? 0,
      end: words.at(-1)?.end ?? 0,
      characters: words.reduce((count, { text }) => count + text.length + 1, 0),
      lines: own,
    }
  })
  return { words, lines, paragraphs }
}

/** A service may list the words apart from the segments. Both are in the order of time. */
function segmentsWithWords({ segments, words }: Transcript) {
  if (words.length === 0 || segments.some((segment) => segment.words?.length)) return segments
  let next = 0
  return segments.map((segment, index) => {
    const end = segments[index + 1]?.start ?? Infinity
    const first = next
    while (next < words.length && (words[next]?.start ?? 0) < end) next++
    return { ...segment, words: words.slice(first, next) }
  })
}

function toSpokenWords(segment: CloudTranscriptSegment, index: number): SpokenWord[] {
  const { text, words = [] } = segment
  const speaker = effectiveSegmentSpeaker(segment) ?? null
  // An engine without word times gives the whole text as one word. The text may have lost a repetition since.
  const isChangedSince = /\S/.test(text) && words[0]?.text.trim() !== text.trim()
  const isWhole = words.length === 1 && (isChangedSince || /\S\s+\S/.test(text))
  if (words.length === 0 || isWhole) return spreadWords(segment, speaker, index)

  const places = placeWords(text, words)
  const isChanged = hasSpeakerOverride(segment) || segment.originalSpeaker !== undefined
  return words.flatMap((word, at) => {
    const spoken = word.text.trim()
    if (!spoken) return []
    const before = words[at - 1]?.text.trim() ?? ''
    return {
      text: spoken,
      start: word.start,
      end: word.end,
      speaker: isChanged ? speaker : (word.speaker ?? speaker),
      segment: index,
      isTimed: true,
      isSpaced: places ? places[at]?.start !== places[at - 1]?.end : separatorBetween(before, spoken) !== '',
    }
  })
}

function spreadWords({ text, start, end }: CloudTranscriptSegment, speaker: string | null, segment: number) {
  const from = Number.isFinite(start) ? start : 0
  const length = Math.max(0, (Number.isFinite(end) ? end : from + UNKNOWN_LENGTH) - from)
  const tokens = text.split(/\s+/).filter(Boolean)
  return tokens.map((token, index): SpokenWord => {
    const timeOf = (place: number) => from + (place * length) / tokens.length
    const times = { start: timeOf(index), end: timeOf(index + 1) }
    return { text: token, ...times, speaker, segment, isTimed: false, isSpaced: true }
  })
}

function splitIntoLines(words: SpokenWord[], firstWord: number, firstLine: number): TranscriptLine[] {
  const lines: TranscriptLine[] = []
  words.forEach((word, at) => {
    const open = lines.at(-1)
    if (open && open.words[0]?.segment === word.segment) {
      open.words.push(word)
      open.last = firstWord + at
    } else {
      const [index, place] = [firstLine + lines.length, firstWord + at]
      lines.push({ index, start: word.start, first: place, last: place, words: [word], isTimed: word.isTimed })
    }
  })
  return lines
}
