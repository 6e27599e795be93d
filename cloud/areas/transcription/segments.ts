import type { RecognizedWord } from '@cloud/areas/speech/recognizer'
import { createSpeakerMerger } from '@node/speakers/align'
import type { DiarizationInterval } from '@node/speakers/diarization-provider'
import { normalizeSeamText } from '@node/speech/agreement/seams'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { bareSpeakerLabel, friendlySpeakerLabel, speakerLabelText } from '@shared/speakers/labels'
import { effectiveSegmentSpeaker, withoutSpeakerOverride } from '@shared/speakers/segment-speakers'
import { endsSentence } from '@shared/text/sentences'
import { SECOND, type Seconds, toMilliseconds } from '@shared/time/durations'
import { lengthOf, middleOf, type TimeSpan } from '@shared/time/spans'

const PAUSE: Seconds = 0.5
const LONGEST_SEGMENT: Seconds = 20
const SPACE_IN_UNSPACED_SCRIPT =
  /(?<=[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}]) (?=[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}])/gu

export function spanOf({ start, end }: CloudTranscriptSegment): TimeSpan {
  return { start: start / SECOND, end: end / SECOND }
}

/** A segment ends with a sentence or at a pause. `rewrite` changes the words of one segment, and may drop them all. */
export function toSegments(
  words: RecognizedWord[],
  rewrite = (run: RecognizedWord[]) => run,
): CloudTranscriptSegment[] {
  const runs: RecognizedWord[][] = []
  for (const word of words) {
    const run = runs.at(-1)
    if (run && continues(run, word)) run.push(word)
    else runs.push([word])
  }
  return runs.map(rewrite).flatMap((run) => (run.length > 0 ? toSegment(run) : []))
}

/** A stretch's first and last words may be in the live transcript too. A line that runs across it lacks them all. */
export function withoutKnownWords(words: RecognizedWord[], span: TimeSpan, known: CloudTranscriptSegment[]) {
  const atEdges = known.map(spanOf).filter(({ start, end }) => !(start < span.start && end > span.end))
  const rest = words.filter(
    (word) => !atEdges.some(({ start, end }) => start <= middleOf(word) && middleOf(word) <= end),
  )
  // Each half of a word that an edge cuts through can be heard as the whole word.
  const before = known.findLast((line) => Math.abs(spanOf(line).end - span.start) < PAUSE)
  const after = known.find((line) => Math.abs(spanOf(line).start - span.end) < PAUSE)
  const [first, last] = [rest[0], rest.at(-1)]
  const repeatsFirst = first && first.start - span.start < PAUSE && isSameWord(first, before?.text.split(' ').at(-1))
  const repeatsLast = last && span.end - last.end < PAUSE && isSameWord(last, after?.text.split(' ')[0])
  return rest.slice(repeatsFirst ? 1 : 0, repeatsLast ? -1 : undefined)
}

export function listSpeakerLabels(segments: CloudTranscriptSegment[]): string[] {
  return [...new Set(segments.flatMap(({ speaker }) => (speaker && speakerLabelText(speaker) ? speaker : [])))]
}

export function withSpeakers(segments: CloudTranscriptSegment[], turns: DiarizationInterval[]) {
  const merge = createSpeakerMerger(turns)
  return segments.map((segment) => ({
    ...withoutSpeakerOverride(segment),
    speaker: bareSpeakerLabel(merge(spanOf(segment)).speaker),
    words: segment.words?.map(({ speaker: _, originalSpeaker: __, ...word }) => word),
  }))
}

export function lacksSpeakers(segments: CloudTranscriptSegment[]): boolean {
  return segments.some((segment) => !knownSpeakerOf(segment))
}

/**
 * Gives a speaker to the lines that have none. The others keep theirs: the person's computer knows whose its microphone
 * is. A voice that is heard mostly in the lines of one speaker is that speaker. Lines of an outage say nothing about
 * that, since nobody's microphone was asked.
 */
export function withMissingSpeakers(
  segments: CloudTranscriptSegment[],
  turns: DiarizationInterval[],
  ofOutage: CloudTranscriptSegment[],
) {
  const unheardLive = new Set(ofOutage)
  const lines = withSpeakers(segments, turns).map((heard, index) => {
    const segment = segments[index] ?? heard
    return { segment, heard, known: knownSpeakerOf(segment) }
  })
  const heardLive = lines.filter(({ segment }) => !unheardLive.has(segment))
  const shownLabels = new Set(lines.map(({ known }) => speakerLabelText(known)))
  const speakers = new Map<string, string>()
  for (const { heard, known } of lines) {
    const voice = heard.speaker
    if (known || speakers.has(voice)) continue
    const speaker = whoSpeaksMost(heardLive.filter((line) => line.heard.speaker === voice)) ?? unusedLabel(shownLabels)
    speakers.set(voice, speaker)
    shownLabels.add(speakerLabelText(speaker))
  }
  return lines.map(({ segment, heard, known }) =>
    known ? segment : { ...heard, speaker: speakers.get(heard.speaker) ?? null },
  )
}

function knownSpeakerOf(segment: CloudTranscriptSegment): string | null {
  const label = effectiveSegmentSpeaker(segment)
  return label && speakerLabelText(label) ? label : null
}

/** Null when most of it has no speaker. */
function whoSpeaksMost(lines: { segment: CloudTranscriptSegment; known: string | null }[]): string | null {
  const seconds = new Map<string | null, Seconds>()
  for (const { segment, known } of lines) seconds.set(known, (seconds.get(known) ?? 0) + lengthOf(spanOf(segment)))
  return [...seconds].sort(([, a], [, b]) => b - a)[0]?.[0] ?? null
}

function unusedLabel(shownLabels: Set<string | null>): string {
  let index = 0
  while (shownLabels.has(friendlySpeakerLabel(index))) index++
  return bareSpeakerLabel(friendlySpeakerLabel(index))
}

/** Each line is spoken by whoever the earlier text has at that time, also where a person has corrected that. */
export function withSpeakersOf(known: CloudTranscriptSegment[], segments: CloudTranscriptSegment[]) {
  const spoken = known.filter(effectiveSegmentSpeaker)
  return segments.map((segment) => {
    const overlapWith = (other: CloudTranscriptSegment) =>
      Math.min(segment.end, other.end) - Math.max(segment.start, other.start)
    const [first, ...rest] = spoken
    const closest = rest.reduce(
      (best, other) => (best && overlapWith(best) >= overlapWith(other) ? best : other),
      first,
    )
    const { speaker = null, speakerOverride, speakerOverrideLabel } = closest ?? {}
    return { ...segment, speaker, speakerOverride, speakerOverrideLabel }
  })
}

function isSameWord(word: RecognizedWord, text: string | undefined): boolean {
  return text !== undefined && normalizeSeamText(word.text) === normalizeSeamText(text)
}

function continues(run: RecognizedWord[], word: RecognizedWord): boolean {
  const [first = word, last = word] = [run[0], run.at(-1)]
  return !endsSentence(last.text) && word.start - last.end < PAUSE && word.end - first.start <= LONGEST_SEGMENT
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
