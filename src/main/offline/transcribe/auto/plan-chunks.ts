/** Divides the speech of a file into chunks that a model can read in one go, with one speaker in each. */
import type { Seconds } from '@shared/time/durations'
import { clipSpans, gapsIn, lengthOf, sortedByStart, type TimeSpan } from '@shared/time/spans'
import { type SpeakerTurn, smoothTurns, speakerChangePoints, speakerFor } from './turns'

const MAX_CHUNK_SEC = 30
const MAX_GAP_SEC = 3
const MIN_PIECE_SEC = 0.3
const LEFTOVER_EPSILON_SEC = 0.05

export interface PlannedChunk extends TimeSpan {
  /** Without the pauses between its pieces. */
  speechSec: Seconds
  speaker: string | null
}

export function planChunks(regions: TimeSpan[], turns: SpeakerTurn[], durationSec: Seconds): PlannedChunk[] {
  const smoothed = smoothTurns(turns)
  const changes = speakerChangePoints(smoothed).sort((a, b) => a - b)
  const pieces = normaliseRegions(regions, durationSec)
    .flatMap((region) => cutAt(changes, region))
    .flatMap(divideEvenly)

  const chunks: PlannedChunk[] = []
  for (const piece of pieces) {
    const speaker = speakerFor(piece, smoothed)
    const last = chunks.at(-1)
    if (last?.speaker === speaker && piece.start - last.end <= MAX_GAP_SEC && piece.end - last.start <= MAX_CHUNK_SEC) {
      last.end = piece.end
      last.speechSec += lengthOf(piece)
    } else {
      chunks.push({ ...piece, speechSec: lengthOf(piece), speaker })
    }
  }
  return chunks
}

/** For turns that arrive late: which of the decoded chunks hold one speaker, and a plan for all other speech. */
export function replanAfterTurns(
  done: TimeSpan[],
  regions: TimeSpan[],
  turns: SpeakerTurn[],
  durationSec: Seconds,
): { kept: number[]; rest: PlannedChunk[] } {
  const changes = speakerChangePoints(smoothTurns(turns))
  const hasOneSpeaker = ({ start, end }: TimeSpan) =>
    !changes.some((change) => change > start + MIN_PIECE_SEC && change < end - MIN_PIECE_SEC)
  const kept = done.flatMap((chunk, index) => (hasOneSpeaker(chunk) ? index : []))

  // Each gap between kept chunks is planned by itself, so that no new chunk spans a kept one.
  const speech = normaliseRegions(regions, durationSec)
  const rest = gapsIn({ start: 0, end: durationSec }, done.filter(hasOneSpeaker)).flatMap((gap) => {
    const leftovers = clipSpans(speech, gap).filter((leftover) => lengthOf(leftover) > LEFTOVER_EPSILON_SEC)
    return leftovers.length > 0 ? planChunks(leftovers, turns, durationSec) : []
  })
  return { kept, rest }
}

/** In time order, inside the file, and without overlaps. Regions that only touch stay apart: that is a good cut. */
export function normaliseRegions(regions: TimeSpan[], durationSec: Seconds): TimeSpan[] {
  const result: TimeSpan[] = []
  for (const region of sortedByStart(regions)) {
    const start = Math.max(region.start, result.at(-1)?.end ?? 0)
    const end = Math.min(region.end, durationSec)
    if (end > start) result.push({ start, end })
  }
  return result
}

function cutAt(changes: Seconds[], region: TimeSpan): TimeSpan[] {
  const stretches: TimeSpan[] = []
  let start = region.start
  for (const change of changes) {
    if (change >= region.end - MIN_PIECE_SEC) break
    if (change <= start + MIN_PIECE_SEC) continue
    stretches.push({ start, end: change })
    start = change
  }
  return [...stretches, { start, end: region.end }]
}

function divideEvenly(stretch: TimeSpan): TimeSpan[] {
  const count = Math.max(1, Math.ceil(lengthOf(stretch) / MAX_CHUNK_SEC))
  const boundary = (index: number) =>
    index === count ? stretch.end : stretch.start + (lengthOf(stretch) * index) / count
  return Array.from({ length: count }, (_, index) => ({ start: boundary(index), end: boundary(index + 1) }))
}
