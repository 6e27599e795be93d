import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { carrySpeakerNames } from '../redo/carry-speaker-names'
import { stagingTimeScales } from './cut-transcript'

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
] as const satisfies (keyof StagingTranscript)[]

/**
 * The transcript that Undo leads to: the original lines, with what the person has corrected in them since the trim. When
 * the lines were made anew since, their speakers have other labels, so the names are carried back to the old ones.
 */
export function untrimTranscript(
  file: StagingTranscript,
  original: StagingTranscript,
  wasRedone: boolean,
): StagingTranscript {
  const scale = stagingTimeScales(original).segment
  const shift = (file.trimmedFrom ?? 0) * scale
  const later = file.segments.map((line) => ({ ...line, start: line.start + shift, end: line.end + shift }))
  const untrimmed = { ...file, ...Object.fromEntries(TRIMMED_FIELDS.map((name) => [name, original[name]])) }
  if (wasRedone) {
    const speakerNames = carrySpeakerNames(later, file.speakerNames ?? {}, original.segments)
    return { ...untrimmed, speakerNames }
  }
  const placeOf = ({ start, end }: TimeSpan) => `${inMilliseconds(start / scale)}-${inMilliseconds(end / scale)}`
  const corrected = new Map(later.map((line) => [placeOf(line), line]))
  return { ...untrimmed, segments: original.segments.map((line) => withOldTimes(corrected.get(placeOf(line)), line)) }
}

function withOldTimes(line: TranscriptSegment | undefined, old: TranscriptSegment): TranscriptSegment {
  if (!line || line.words?.length !== old.words?.length) return old
  const words = line.words?.map((word, index) => ({ ...word, ...timesOf(old.words?.[index] ?? word) }))
  return { ...line, ...timesOf(old), ...(words && { words }) }
}

function timesOf({ start, end }: TimeSpan): TimeSpan {
  return { start, end }
}

function inMilliseconds(time: Seconds): number {
  return Math.round(time * 1000)
}
