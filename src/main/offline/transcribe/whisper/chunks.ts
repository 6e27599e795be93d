/** The arithmetic of the chunked decode. Speech regions are in time order and don't overlap: see `normaliseRegions`. */

import type { WhisperSegment } from '@node/speech/transcriber'
import { firstIndex } from '@shared/binary-search'
import { countWords as countWordsIn } from '@shared/recordings/too-short'
import type { Seconds } from '@shared/time/durations'
import {
  clampTo,
  gapsIn,
  lengthOf,
  overlapOf,
  roundToMillisecond,
  spreadTexts,
  type TimeSpan,
} from '@shared/time/spans'

export const LEVELLED_CHUNKS_SETTING = 'local_batch_levelled_chunks'

/** Every run loads the model anew, and its files lie on the disk together. */
const CHUNK_FILES_PER_RUN = 120
/** A command line on Windows holds 32,767 characters. */
const CHUNK_ARG_CHARS_PER_RUN = 24_000
const RESCUE_GAP_SEC = 3
const RESCUE_SPEECH_SEC = 2
const SPARSE_MIN_SPEECH_SEC = 5
const SPARSE_WORDS_PER_SPEECH_SEC = 0.8
/** The fastest talkers reach about six. */
const IMPOSSIBLE_WORDS_PER_SEC = 10
const IMPOSSIBLE_MIN_WORDS = 3

export function levelledChunksOn(setting: string | null | undefined): boolean {
  return setting !== 'false'
}

export function groupChunkRuns<Item extends { path: string }>(
  items: Item[],
  maxFiles = CHUNK_FILES_PER_RUN,
  maxChars = CHUNK_ARG_CHARS_PER_RUN,
): Item[][] {
  const runs: Item[][] = []
  let chars = 0
  for (const item of items) {
    // Two quotes and a space.
    const cost = item.path.length + 3
    const run = runs.at(-1)
    if (run && run.length < maxFiles && chars + cost <= maxChars) {
      run.push(item)
      chars += cost
    } else {
      runs.push([item])
      chars = cost
    }
  }
  return runs
}

export function chunkSegmentsToFileTime(segments: WhisperSegment[], chunk: TimeSpan): WhisperSegment[] {
  const toFileTime = (time: Seconds) => clampTo(chunk, roundToMillisecond(chunk.start + time))
  const moved = <Span extends TimeSpan>(span: Span) => ({
    ...span,
    start: toFileTime(span.start),
    end: toFileTime(Math.max(span.start, span.end)),
  })
  return segments.map((segment) => ({ ...moved(segment), words: segment.words.map(moved) }))
}

/** The stretches of a chunk that hold speech and got no text. A chunk without any text would only give the same again. */
export function uncoveredSpeech(chunk: TimeSpan, segments: TimeSpan[], regions: TimeSpan[]): TimeSpan[] {
  return gapsIn(chunk, segments).filter(
    (gap) =>
      lengthOf(gap) >= RESCUE_GAP_SEC && lengthOf(gap) < lengthOf(chunk) && speechIn(gap, regions) >= RESCUE_SPEECH_SEC,
  )
}

/** Gives times to the texts of a model that has none. */
export function spreadOverChunk(segments: { text: string }[], chunk: TimeSpan): WhisperSegment[] {
  const texts = segments.map(({ text }) => text.trim()).filter(Boolean)
  return spreadTexts(texts, chunk).map((segment) => ({ ...segment, words: [] }))
}

export function sparseChunkText(chunk: TimeSpan, segments: { text: string }[], regions: TimeSpan[]): boolean {
  const speechSec = speechIn(chunk, regions)
  return speechSec >= SPARSE_MIN_SPEECH_SEC && countWords(segments) < speechSec * SPARSE_WORDS_PER_SPEECH_SEC
}

/** When whisper loses its place in a chunk it stamps whole sentences on an instant, and the words after are often wrong. */
export function hasImpossibleTiming(segment: WhisperSegment): boolean {
  const words = countWords([segment])
  return words >= IMPOSSIBLE_MIN_WORDS && words > lengthOf(segment) * IMPOSSIBLE_WORDS_PER_SEC
}

/** Cuts a chunk at the pause nearest to its middle. Returns nothing when it has no pause. */
export function halveAtPause(chunk: TimeSpan, regions: TimeSpan[]): TimeSpan[] {
  const inside = regionsIn(chunk, regions)
  const pauses = inside.slice(1).map((next, index) => ({ start: inside[index]?.end ?? next.start, end: next.start }))
  const distance = ({ start, end }: TimeSpan) => Math.abs(start + end - chunk.start - chunk.end)
  const [pause] = pauses.sort((a, b) => distance(a) - distance(b))
  if (!pause) return []
  return [
    { start: chunk.start, end: pause.start },
    { start: pause.end, end: chunk.end },
  ]
}

export function countWords(segments: { text: string }[]): number {
  return segments.reduce((count, { text }) => count + countWordsIn(text), 0)
}

function speechIn(span: TimeSpan, regions: TimeSpan[]): Seconds {
  return regionsIn(span, regions).reduce((sum, region) => sum + overlapOf(span, region), 0)
}

function regionsIn(span: TimeSpan, regions: TimeSpan[]): TimeSpan[] {
  const first = firstIndex(regions, ({ end }) => end > span.start)
  const after = firstIndex(regions, ({ start }) => start >= span.end)
  return regions.slice(first, after)
}
