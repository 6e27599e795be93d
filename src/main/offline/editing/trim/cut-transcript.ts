/** What a trim does to everything that has times. Times are in seconds, and count from the new start afterwards. */
import type { TranslationRow } from '@main/database/local/translations'
import { joinWords } from '@node/speech/words/word-rules'
import { isRecord, parseJson } from '@shared/json'
import type { AutoAppliedSegment, StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'
import { clampTo, clipSpans, middleOf, roundToMillisecond, type TimeSpan } from '@shared/time/spans'

/** Units per second. Some older transcripts count milliseconds. */
export interface TimeScales {
  segment: number
  word: number
}

/** No transcript that counts seconds runs this far past the end of its recording. */
const LONGEST_OVERRUN = 2
/** For a transcript whose recording has no known length. */
const LONGEST_RECORDING_SEC = 24 * 3600

export function stagingTimeScales(file: StagingTranscript): TimeScales {
  const lines = [file.segments, file.originalSegments, file.translatedSegments].flatMap((list) => list ?? [])
  const words = lines.flatMap((line) => line.words ?? [])
  const length = Number.isFinite(file.durationSeconds) ? (file.durationSeconds ?? 0) : 0
  const longest = length > 0 ? length * LONGEST_OVERRUN + 10 : LONGEST_RECORDING_SEC
  const scaleOf = (items: TimeSpan[]) => (items.some(({ end }) => end > longest) ? 1000 : 1)
  return { segment: scaleOf(lines), word: scaleOf(words) }
}

/** When the last word was said, or null when nothing was. */
export function lastSpeechSec(file: StagingTranscript): Seconds | null {
  const scales = stagingTimeScales(file)
  const ends = file.segments.flatMap((line) => {
    if (!line.text.trim()) return []
    const spoken = (line.words ?? []).filter(({ end, text }) => Number.isFinite(end) && text?.trim() !== '')
    if (spoken.length > 0) return spoken.map(({ end }) => end / scales.word)
    return Number.isFinite(line.end) ? line.end / scales.segment : []
  })
  return ends.length > 0 ? ends.reduce((last, end) => Math.max(last, end)) : null
}

function trimSegments<Line extends TranscriptSegment>(lines: Line[], kept: TimeSpan, scales: TimeScales): Line[] {
  return lines.flatMap((line) => trimSegment(line, kept, scales) ?? [])
}

/** Everything in a transcript's file that a trim changes. What is not among these stays as it is. */
export function trimStagingJson(file: StagingTranscript, kept: TimeSpan): StagingTranscript {
  const scales = stagingTimeScales(file)
  const trim = (lines?: TranscriptSegment[]) => (Array.isArray(lines) ? trimSegments(lines, kept, scales) : lines)
  const segments = trimSegments(file.segments, kept, scales)
  const originalSegments = trim(file.originalSegments)
  const translatedSegments = file.translatedSegments && trimTranslated(file.translatedSegments, file, kept)
  const rebuilt = (text: string | undefined, lines?: TranscriptSegment[]) =>
    text === undefined ? undefined : textOf(lines ?? [])
  return {
    ...file,
    segments,
    originalSegments,
    translatedSegments,
    text: rebuilt(file.text, segments),
    originalText: rebuilt(file.originalText, originalSegments ?? segments),
    translatedText: rebuilt(file.translatedText, translatedSegments),
    words: file.words && trimItems(file.words, kept, scales.word),
    vocabularyAutoApplied: file.vocabularyAutoApplied && {
      segments: trimAutoApplied(file.segments, file.vocabularyAutoApplied.segments, kept, scales),
    },
    screenshots: Array.isArray(file.screenshots)
      ? file.screenshots
          .filter(({ atSec }) => kept.start <= atSec && atSec <= kept.end)
          .map((shot) => ({ ...shot, atSec: roundToMillisecond(shot.atSec - kept.start) }))
      : file.screenshots,
    // Its separate sound file still holds what was cut off, and must not be taken for the recording's.
    screenVideo: file.screenVideo && { ...file.screenVideo, audioFile: '' },
    durationSeconds: roundToMillisecond(kept.end - kept.start),
    trimInAccount: undefined,
  }
}

/** The middle of each word that a trim cuts off, or of each line whose words have no times. */
export function listCutMoments(file: StagingTranscript, kept: TimeSpan): Seconds[] {
  const scales = stagingTimeScales(file)
  const moments = file.segments.flatMap((line) =>
    line.words?.length ? line.words.map((word) => middleOf(word) / scales.word) : middleOf(line) / scales.segment,
  )
  return moments.filter((moment) => !(kept.start <= moment && moment <= kept.end))
}

/** Chapters without a usable end run to the end of what is kept. One that loses words is marked: it may tell of them. */
export function trimChapters(chapters: unknown, kept: TimeSpan, cutMoments: Seconds[] = []): Record<string, unknown>[] {
  const spans = (Array.isArray(chapters) ? chapters : []).flatMap((chapter: unknown) => {
    if (!isRecord(chapter) || !isFiniteNumber(chapter.start)) return []
    const end = isFiniteNumber(chapter.end) && chapter.end > chapter.start ? chapter.end : kept.end
    const { start } = chapter
    const losesWords = cutMoments.some((moment) => start <= moment && moment < end)
    return { ...chapter, start, end, ...(losesWords && { isUncut: true }) }
  })
  return clipSpans(spans, kept).map((chapter) => ({ ...chapter, ...movedInto(chapter, kept, 1) }))
}

/** A translation whose lines have no times can't be cut, so it stays whole. */
export function trimTranslationRow(row: TranslationRow, file: StagingTranscript, kept: TimeSpan): TranslationRow {
  const lines = parseJson(row.translated_segments)
  if (!Array.isArray(lines) || !lines.every((line) => isRecord(line) && hasTimes(line))) return row
  const trimmed = trimTranslated(lines as TranscriptSegment[], file, kept)
  return {
    ...row,
    translated_text: textOf(trimmed),
    translated_segments: trimmed.length > 0 ? JSON.stringify(trimmed) : null,
  }
}

/** A translated line belongs to the line in the same place, so the two stay or go together. */
function trimTranslated(lines: TranscriptSegment[], file: StagingTranscript, kept: TimeSpan): TranscriptSegment[] {
  const scales = stagingTimeScales(file)
  if (lines.length !== file.segments.length) return trimSegments(lines, kept, scales)
  return lines.flatMap((line, place) => {
    const source = file.segments[place]
    if (!source || !trimSegment(source, kept, scales)) return []
    const words = line.words && trimItems(line.words, kept, scales.word)
    return { ...line, ...movedInto(line, kept, scales.segment), ...(words && { words }) }
  })
}

/** Null for a line of which nothing is kept. */
export function trimSegment<Line extends TranscriptSegment>(
  line: Line,
  kept: TimeSpan,
  scales: TimeScales,
): Line | null {
  if (!hasTimes(line)) return null
  const moved = { ...line, ...movedInto(line, kept, scales.segment) }
  if (!line.words?.length) return isInside(line, kept, scales.segment) ? moved : null
  const words = trimItems(line.words, kept, scales.word)
  if (words.length === 0) return null
  // A corrected text may differ from its words, so it is only rebuilt where it was cut.
  return { ...moved, words, text: words.length < line.words.length ? joinWords(words) : line.text }
}

/** Spellings that were corrected in a line which is gone, or was cut, can no longer be undone there. */
function trimAutoApplied(
  lines: TranscriptSegment[],
  records: AutoAppliedSegment[],
  kept: TimeSpan,
  scales: TimeScales,
): AutoAppliedSegment[] {
  const trimmed = lines.map((line) => trimSegment(line, kept, scales))
  return records.flatMap((record) => {
    const line = lines[record.index]
    if (!line || trimmed[record.index]?.text !== line.text) return []
    const index = trimmed.slice(0, record.index).filter((earlier) => earlier !== null).length
    return { ...record, index, ...(record.words && { words: trimItems(record.words, kept, scales.word) }) }
  })
}

function trimItems<Item extends TimeSpan>(items: Item[], kept: TimeSpan, scale: number): Item[] {
  return items
    .filter((item) => hasTimes(item) && isInside(item, kept, scale))
    .map((item) => ({ ...item, ...movedInto(item, kept, scale) }))
}

function isInside(item: TimeSpan, kept: TimeSpan, scale: number): boolean {
  const middle = middleOf(item) / scale
  return kept.start <= middle && middle <= kept.end
}

function movedInto({ start, end }: TimeSpan, kept: TimeSpan, scale: number): TimeSpan {
  const move = (time: number) => {
    const moved = clampTo(kept, time / scale) - kept.start
    return scale === 1 ? roundToMillisecond(moved) : Math.round(moved * scale)
  }
  return { start: move(start), end: move(end) }
}

function textOf(lines: { text: string }[]): string {
  return lines.map(({ text }) => text).join('\n')
}

function hasTimes(item: object): boolean {
  const { start, end } = item as Partial<TimeSpan>
  return isFiniteNumber(start) && isFiniteNumber(end)
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
