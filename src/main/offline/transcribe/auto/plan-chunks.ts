/** Divides the speech of a file into chunks that a model can read in one go, with one speaker in each. */
import type { Seconds } from '@shared/time/durations'
import { clipSpans, gapsIn, lengthOf, sortedByStart, type TimeSpan } from '@shared/time/spans'
import { type SpeakerTurn, smoothTurns, speakerChangePoints, speakerFor } from './turns'

const DEFAULT_MIN_TURN_SEC = 8

const LEFTOVER_EPSILON_SEC = 0.05
const DEFAULTS = { maxChunkSec: 30, maxGapSec: 3, minPieceSec: 0.3, minTurnSec: DEFAULT_MIN_TURN_SEC }

type PlanOptions = Partial<typeof DEFAULTS>

export interface PlannedChunk extends TimeSpan {
  /** Without the pauses between its pieces. */
  speechSec: Seconds
  speaker: string | null
}

export function planChunks(
  regions: TimeSpan[],
  turns: SpeakerTurn[],
  durationSec: Seconds,
  options: PlanOptions = {},
): PlannedChunk[] {
  const { maxChunkSec, maxGapSec, minPieceSec, minTurnSec } = { ...DEFAULTS, ...options }
  const smoothed = smoothTurns(turns, minTurnSec)
  const changes = speakerChangePoints(smoothed).sort((a, b) => a - b)
  const pieces = normaliseRegions(regions, durationSec)
    .flatMap((region) => cutAt(changes, region, minPieceSec))
    .flatMap((stretch) => divideEvenly(stretch, maxChunkSec))

  const chunks: PlannedChunk[] = []
  for (const piece of pieces) {
    const speaker = speakerFor(piece, smoothed)
    const last = chunks.at(-1)
    if (last?.speaker === speaker && piece.start - last.end <= maxGapSec && piece.end - last.start <= maxChunkSec) {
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
  const { minPieceSec, minTurnSec } = DEFAULTS
  const changes = speakerChangePoints(smoothTurns(turns, minTurnSec))
  const hasOneSpeaker = ({ start, end }: TimeSpan) =>
    !changes.some((change) => change > start + minPieceSec && change < end - minPieceSec)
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

function cutAt(changes: Seconds[], region: TimeSpan, minPieceSec: Seconds): TimeSpan[] {
  const stretches: TimeSpan[] = []
  let start = region.start
  for (const change of changes) {
    if (change >= region.end - minPieceSec) break
    if (change <= start + minPieceSec) continue
    stretches.push({ start, end: change })
    start = change
  }
  return [...stretches, { start, end: region.end }]
}

function divideEvenly(stretch: TimeSpan, maxSec: Seconds): TimeSpan[] {
  const count = Math.max(1, Math.ceil(lengthOf(stretch) / maxSec))
  const boundary = (index: number) =>
    index === count ? stretch.end : stretch.start + (lengthOf(stretch) * index) / count
  return Array.from({ length: count }, (_, index) => ({ start: boundary(index), end: boundary(index + 1) }))
}
