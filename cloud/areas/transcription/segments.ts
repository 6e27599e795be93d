import type { RecognizedWord } from '@cloud/areas/speech/recognizer'
import { createSpeakerMerger } from '@node/speakers/align'
import type { DiarizationInterval } from '@node/speakers/diarization-provider'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { bareSpeakerLabel, speakerLabelText } from '@shared/speakers/labels'
import { SECOND, type Seconds, toMilliseconds } from '@shared/time/durations'
import { middleOf, type TimeSpan } from '@shared/time/spans'

const PAUSE: Seconds = 0.5
const LONGEST_SEGMENT: Seconds = 20
const SENTENCE_END = /[.!?…。！？]["'”’)」]*$/
const SPACE_IN_UNSPACED_SCRIPT =
  /(?<=[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}]) (?=[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}])/gu

export function spanOf({ start, end }: CloudTranscriptSegment): TimeSpan {
  return { start: start / SECOND, end: end / SECOND }
}

/** A segment ends with a sentence or at a pause. */
export function toSegments(words: RecognizedWord[]): CloudTranscriptSegment[] {
  const runs: RecognizedWord[][] = []
  for (const word of words) {
    const run = runs.at(-1)
    if (run && continues(run, word)) run.push(word)
    else runs.push([word])
  }
  return runs.map(toSegment)
}

/** A stretch's first and last words may be in the live transcript too. A line that runs across it lacks them all. */
export function withoutKnownWords(words: RecognizedWord[], span: TimeSpan, known: CloudTranscriptSegment[]) {
  const atEdges = known.map(spanOf).filter(({ start, end }) => !(start < span.start && end > span.end))
  return words.filter((word) => !atEdges.some(({ start, end }) => start <= middleOf(word) && middleOf(word) <= end))
}

export function listSpeakerLabels(segments: CloudTranscriptSegment[]): string[] {
  return [...new Set(segments.flatMap(({ speaker }) => (speaker && speakerLabelText(speaker) ? speaker : [])))]
}

export function withSpeakers(segments: CloudTranscriptSegment[], turns: DiarizationInterval[]) {
  const merge = createSpeakerMerger(turns)
  return segments.map((segment) => ({ ...segment, speaker: bareSpeakerLabel(merge(spanOf(segment)).speaker) }))
}

function continues(run: RecognizedWord[], word: RecognizedWord): boolean {
  const [first = word, last = word] = [run[0], run.at(-1)]
  return !SENTENCE_END.test(last.text) && word.start - last.end < PAUSE && word.end - first.start <= LONGEST_SEGMENT
}

function toSegment(run: RecognizedWord[]): CloudTranscriptSegment {
  const words = run.map((word) => ({ ...word, start: toMilliseconds(word.start), end: toMilliseconds(word.end) }))
  const text = words.map((word) => word.text.trim()).join(' ')
  return {
    start: Math.min(...words.map(({ start }) => start)),
    end: Math.max(...words.map(({ end }) => end)),
    text: text.replace(SPACE_IN_UNSPACED_SCRIPT, ''),
    words,
  }
}
