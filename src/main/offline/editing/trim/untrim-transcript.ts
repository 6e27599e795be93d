import { isDeepStrictEqual } from 'node:util'
import { withPresentWords } from '@main/offline/recordings/redo-backup'
import { joinWords } from '@node/speech/words/word-rules'
import type { StagingTranscript, TranscriptSegment, TranscriptWord } from '@shared/recordings/transcript'
import { carrySpeakerNames } from '@shared/speakers/carry-names'
import { middleOf, roundToMillisecond, type TimeSpan } from '@shared/time/spans'
import { stagingTimeScales, type TimeScales, trimSegment } from './cut-transcript'

/** What `trimStagingJson` changes. */
export const TRIMMED_FIELDS = [
  'segments',
  'originalSegments',
  'translatedSegments',
  'text',
  'originalText',
  'translatedText',
  'words',
  'vocabularyAutoApplied',
  'screenshots',
  'screenVideo',
  'durationSeconds',
  'trimmedFrom',
  'trimmedTail',
  'wordsCutAt',
  'trimInAccount',
] as const satisfies (keyof StagingTranscript)[]

/**
 * The transcript that Undo leads to: the original lines, with what the person has corrected in them since the trim. A redo
 * of the speakers since then has given them other labels, so the names are carried back to the old ones.
 */
export function untrimTranscript(
  file: StagingTranscript,
  original: StagingTranscript,
  wasTranscribedAgain: boolean,
): StagingTranscript {
  const scales = stagingTimeScales(original)
  const start = file.trimmedFrom ?? 0
  const kept = { start, end: roundToMillisecond(start + (file.durationSeconds ?? 0)) }
  const untrimmed = { ...file, ...Object.fromEntries(TRIMMED_FIELDS.map((name) => [name, original[name]])) }
  const trimmed = original.segments.map((line) => trimSegment(line, kept, scales))
  const left = trimmed.filter((line) => line !== null)
  const hasSameSpeakers =
    file.segments.length === left.length &&
    left.every(
      (line, index) => isSameSpan(line, file.segments[index]) && line.speaker === file.segments[index]?.speaker,
    )
  const speakerNames = () =>
    carrySpeakerNames(linesAtOldTimes(file, original), file.speakerNames ?? {}, original.segments)
  if (wasTranscribedAgain) return { ...untrimmed, speakerNames: speakerNames() }

  const present = (hasSameSpeakers ? file.segments : withPresentWords(left, file.segments)).values()
  const segments = original.segments.map((line, index) => {
    const before = trimmed[index]
    const now = before && present.next().value
    return !now || isDeepStrictEqual(now, before) ? line : untrimLine(now, line, kept, scales)
  })
  const isCorrected = segments.some(({ text }, index) => text !== original.segments[index]?.text)
  return {
    ...untrimmed,
    segments,
    // Otherwise the whole text would still have the old words.
    ...(isCorrected && { text: undefined }),
    ...(!hasSameSpeakers && { speakerNames: speakerNames() }),
  }
}

/** The present lines, at the times that they have in the original. */
export function linesAtOldTimes(file: StagingTranscript, original: StagingTranscript): TranscriptSegment[] {
  const start = (file.trimmedFrom ?? 0) * stagingTimeScales(original).segment
  return file.segments.map((line) => ({ ...line, ...shifted(line, start) }))
}

/** A changed line at its old times, between the words of it that were cut off. */
function untrimLine(
  now: TranscriptSegment,
  old: TranscriptSegment,
  kept: TimeSpan,
  scales: TimeScales,
): TranscriptSegment {
  const { words = [] } = old
  const timeOf = (word: TranscriptWord) => middleOf(word) / scales.word
  const head = words.filter((word) => timeOf(word) < kept.start)
  const tail = words.filter((word) => timeOf(word) > kept.end)
  const left = words.slice(head.length, words.length - tail.length)
  const isCut = head.length + tail.length > 0
  const hasOldTimes = now.words?.length === left.length
  const moved = now.words?.map((word, index) => ({
    ...word,
    ...timesOf((hasOldTimes && left[index]) || shifted(word, kept.start * scales.word)),
  }))
  // The person may have given the line to another speaker.
  const { speaker, originalSpeaker } = now.words?.[0] ?? {}
  const around = (cutOff: TranscriptWord[]) => cutOff.map((word) => ({ ...word, speaker, originalSpeaker }))
  return {
    ...now,
    ...timesOf(old),
    text: isCut ? joinWords([...head, now, ...tail]) : now.text,
    words: moved && [...around(head), ...moved, ...around(tail)],
  }
}

function isSameSpan(a: TimeSpan, b: TimeSpan | undefined): boolean {
  return a.start === b?.start && a.end === b.end
}

function shifted({ start, end }: TimeSpan, by: number): TimeSpan {
  return { start: roundToMillisecond(start + by), end: roundToMillisecond(end + by) }
}

function timesOf({ start, end }: TimeSpan): TimeSpan {
  return { start, end }
}
