/** Cuts what a recording says into passages of about a minute, each short enough for a model to read several. */
import { isNonEmptyText, isRecord } from '../json'
import type { StagingTranscript } from '../recordings/transcript'
import { type ListedSpeakers, namesOfSpeakers, readSpeakerNames, type SpeakerNames } from '../speakers/names'
import { type SegmentSpeaker, speakerDisplayName } from '../speakers/segment-speakers'
import type { Milliseconds } from '../time/durations'
import { segmentMsPerUnit, spokenLength } from '../time/transcript-units'

export interface Passage {
  kind: 'transcript' | 'summary' | 'notes'
  startMs: Milliseconds | null
  /** Its lines, each after its speaker where that changes. */
  text: string
  /** Of each line, where its words begin in the text, and when they are said. */
  lines: [from: number, startMs: Milliseconds | null][]
}

const PASSAGE_TARGET_CHARS = 900
const PASSAGE_MAX_CHARS = 1200

export interface Line {
  startMs: Milliseconds | null
  speaker: string | null
  text: string
}

/** A line as it was stored: any field may be missing. */
type StoredSegment = SegmentSpeaker & { start?: unknown; end?: unknown; text?: unknown; words?: unknown }

const MS_OF_SECONDS = 1000

/** Of a recording on this computer, as it was heard and as it was translated. */
export function stagingPassages(file: StagingTranscript): Passage[] {
  const names = readSpeakerNames(file.speakerNames)
  const heard = file.originalSegments?.length ? file.originalSegments : file.segments
  const translated = file.translatedSegments === heard ? [] : (file.translatedSegments ?? [])
  const passagesOf = (segments: StoredSegment[]) => linesToPassages(segmentLines(segments, names, MS_OF_SECONDS))
  const passages = passagesOf(heard)
  if (passages.length === 0) {
    passages.push(...textToPassages(file.originalText?.trim() || file.translatedText || '', 'transcript'))
  }
  return [...passages, ...passagesOf(translated)]
}

/** Of a recording in the account, as the page last loaded it. */
export function cloudDetailPassages(detail: Record<string, unknown>): Passage[] {
  const names = namesOfSpeakers(cloudDetailSpeakers(detail))
  const segments = Array.isArray(detail.segments) ? (detail.segments.filter(isRecord) as StoredSegment[]) : []
  const spans = segments.map(({ start, end }) => ({ start: Number(start), end: Number(end ?? start) }))
  const spoken = segments.flatMap(({ words }) => (Array.isArray(words) ? words : []))
  const length = spokenLength(spoken, typeof detail.duration === 'number' ? detail.duration : undefined)
  const passages = linesToPassages(segmentLines(segments, names, segmentMsPerUnit(spans, length)))
  if (passages.length > 0) return passages
  return textToPassages([detail.fullText, detail.text].find(isNonEmptyText) ?? '', 'transcript')
}

export function cloudDetailSpeakers(detail: Record<string, unknown>): ListedSpeakers {
  const listed = Array.isArray(detail.speakers) ? detail.speakers.filter(isRecord) : []
  return listed.map(({ label, id, displayName }) => ({
    label: String(label ?? id),
    displayName: isNonEmptyText(displayName) ? displayName : null,
  }))
}

function segmentLines(segments: readonly StoredSegment[], names: SpeakerNames, msPerUnit: number): Line[] {
  return segments.flatMap((segment) => {
    const { text, start } = segment
    if (typeof text !== 'string' || !text.trim()) return []
    const startMs = typeof start === 'number' && Number.isFinite(start) ? Math.round(start * msPerUnit) : null
    return { text, startMs, speaker: speakerDisplayName(segment, names) }
  })
}

export function linesToPassages(lines: readonly Line[]): Passage[] {
  const passages: Passage[] = []
  let current: Passage | null = null
  let lastSpeaker: string | null = null
  for (const { startMs, speaker, text } of lines) {
    for (const piece of splitLong(text.replace(/\s+/g, ' ').trim())) {
      if (!current || current.text.length + piece.length > PASSAGE_TARGET_CHARS) {
        current = { kind: 'transcript', startMs, text: '', lines: [] }
        passages.push(current)
        lastSpeaker = null
      }
      if (current.text) current.text += '\n'
      if (speaker && speaker !== lastSpeaker) current.text += `${speaker}: `
      lastSpeaker = speaker
      current.lines.push([current.text.length, startMs])
      current.text += piece
    }
  }
  return passages
}

/** The lines of a passage as they stand in its text, with who speaks where that changes. */
export function readPassageLines({ text, lines }: Pick<Passage, 'text' | 'lines'>) {
  const starts = lines.map(([from]) => (from === 0 ? 0 : text.lastIndexOf('\n', from - 1) + 1))
  return lines.map(([from, startMs], index) => ({
    text: text.slice(starts[index], starts[index + 1]).trimEnd(),
    startMs,
    speaker: text.slice(starts[index], from).replace(/: $/, ''),
  }))
}

/** For summaries, and for transcripts without lines. */
export function textToPassages(text: string, kind: Passage['kind']): Passage[] {
  const passages: Passage[] = []
  let current: Passage | null = null
  for (const paragraph of text.split(/\n\s*\n|\n(?=\s*(?:[-*#]|\d+[.)]\s))/)) {
    for (const piece of splitLong(paragraph.trim())) {
      if (!current || current.text.length + piece.length > PASSAGE_TARGET_CHARS) {
        current = { kind, startMs: null, text: '', lines: [] }
        passages.push(current)
      }
      if (current.text) current.text += '\n'
      current.lines.push([current.text.length, null])
      current.text += piece
    }
  }
  return passages
}

/** At the end of a sentence where there is one, else between words. */
function splitLong(text: string): string[] {
  const pieces: string[] = []
  let rest = text
  while (rest.length > PASSAGE_MAX_CHARS) {
    const head = rest.slice(0, PASSAGE_MAX_CHARS)
    const sentenceEnd = Math.max(...['. ', '? ', '! ', '。'].map((end) => head.lastIndexOf(end)))
    const cut = [sentenceEnd, head.lastIndexOf(' ')].find((place) => place >= PASSAGE_TARGET_CHARS / 2)
    const length = cut === undefined ? PASSAGE_MAX_CHARS : cut + 1
    pieces.push(rest.slice(0, length).trim())
    rest = rest.slice(length).trim()
  }
  return [...pieces, rest].filter(Boolean)
}
