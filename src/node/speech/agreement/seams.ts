/**
 * The seam is where a new decode meets the committed words. Whisper often renders the last of them again, a little
 * moved in time; but people also say things twice. These rules tell the two apart.
 */
import type { Seconds } from '@shared/time/durations'
import { lengthOf, overlapOf, type TimeSpan } from '@shared/time/spans'

const DUP_TS_PROXIMITY_SEC: Seconds = 0.35
/** The most that one decode moves a word which another has stamped. */
export const MAX_REDECODE_DRIFT_SEC: Seconds = 0.75
const SPAN_OVERLAP_MIN_FRACTION = 0.5
const EDGE_HOLDBACK_SEC: Seconds = 0.3

const ROUNDING_TOLERANCE_SEC: Seconds = 0.001

export interface AgreementWord extends TimeSpan {
  text: string
}

/** Compares `n` new words with the `n` committed words that they may repeat. */
export interface SeamNgramMeasure {
  n: number
  meanStartDeltaSec: Seconds
  maxStartDeltaSec: Seconds
  /** The share of the committed span that the candidate overlaps. */
  overlapFraction: number
  committedSpanSec: Seconds
  /** Negative when they overlap. */
  gapAfterCommittedSec: Seconds
}

/** Two words are the same when this is. With marks: in Indic scripts most vowels are, as in "ही है". */
export function normalizeSeamText(text: string): string {
  return text.toLowerCase().replace(/^[^\p{L}\p{M}\p{N}]+|[^\p{L}\p{M}\p{N}]+$/gu, '')
}

export function isPunctuationOnlyToken(text: string): boolean {
  return normalizeSeamText(text) === ''
}

/** How many words from the front of both lists are the same. */
export function countEqualWords(a: readonly AgreementWord[], b: readonly AgreementWord[]): number {
  const mismatch = a.findIndex(({ text }, at) => !b[at] || normalizeSeamText(text) !== normalizeSeamText(b[at].text))
  return mismatch === -1 ? a.length : mismatch
}

/** From the lowest time to the highest: a word can be stamped with its end before its start. */
export function spanOf(...words: TimeSpan[]): TimeSpan {
  const times = words.flatMap(({ start, end }) => [start, end])
  return { start: Math.min(...times), end: Math.max(...times) }
}

export function measureSeamNgram(candidate: AgreementWord[], committed: AgreementWord[]): SeamNgramMeasure {
  const n = candidate.length
  if (n === 0 || n !== committed.length) {
    throw new Error(
      `measureSeamNgram: expected equal non-empty lengths, got ${n} candidate / ${committed.length} committed`,
    )
  }
  const deltas = candidate.map(({ start }, at) => Math.abs(start - (committed[at]?.start ?? start)))
  const [next, previous] = [spanOf(...candidate), spanOf(...committed)]
  const committedSpanSec = lengthOf(previous)
  const containsInstant = next.start <= previous.start && previous.end <= next.end
  return {
    n,
    meanStartDeltaSec: deltas.reduce((sum, delta) => sum + delta) / n,
    maxStartDeltaSec: Math.max(...deltas),
    overlapFraction: committedSpanSec > 0 ? overlapOf(next, previous) / committedSpanSec : Number(containsInstant),
    committedSpanSec,
    gapAfterCommittedSec: next.start - previous.end,
  }
}

export function isStartDeltaDuplicate(measure: SeamNgramMeasure): boolean {
  return measure.meanStartDeltaSec <= DUP_TS_PROXIMITY_SEC
}

/** Span overlap also cuts what drifted further but still lies on the committed audio. A real repeat starts after it. */
export function isSeamDuplicate(measure: SeamNgramMeasure): boolean {
  if (isStartDeltaDuplicate(measure)) return true
  const startsInside = measure.gapAfterCommittedSec < -ROUNDING_TOLERANCE_SEC
  const isWithinDrift = measure.meanStartDeltaSec <= MAX_REDECODE_DRIFT_SEC
  return measure.overlapFraction >= SPAN_OVERLAP_MIN_FRACTION || (startsInside && isWithinDrift)
}

/** The tentative words to show: none from the first one that the window's edge may have cut off. */
export function holdBackWindowEdgeWords<Word extends TimeSpan>(words: readonly Word[], windowEndSec?: Seconds): Word[] {
  if (windowEndSec === undefined || !Number.isFinite(windowEndSec)) return [...words]
  const firstAtEdge = words.findIndex(({ end }) => end > windowEndSec - EDGE_HOLDBACK_SEC + ROUNDING_TOLERANCE_SEC)
  return words.slice(0, firstAtEdge === -1 ? undefined : firstAtEdge)
}
