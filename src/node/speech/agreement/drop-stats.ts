/** What a live session withheld or forced, for its log. */
import type { Seconds } from '@shared/time/durations'
import { MAX_WINDOW_BOUNDS_SAMPLES, type WindowBoundsSample } from '../words/window-bounds'
import type { AgreementWord, SeamNgramMeasure } from './seams'

export const MAX_SUSPICIOUS_DROP_SAMPLES = 8
export const MAX_SEAM_DEDUP_SAMPLES = 8

const NO_DROPS = {
  /** Their audio lies behind the frontier or inside a committed word. */
  freezeDropped: 0,
  /** Of those, the ones that no committed word is near: possibly lost speech. */
  freezeDroppedSuspicious: 0,
  freezeDroppedAnnotation: 0,
  /** Removed at a seam as the committed words again. */
  dedupDropped: 0,
  /** Of those, the ones that started after the committed words had ended: possibly a real repeat. */
  dedupDroppedSuspicious: 0,
  /** Seams that were cut although one of their words moved further than a decode should move it. */
  dedupMaxDeltaExceeded: 0,
  dedupTextMatchKept: 0,
  dedupOtherPredicateWouldCut: 0,
  dedupOtherPredicateWouldKeep: 0,
  runawayDropped: 0,
  /** Committed for their age, without agreement. */
  ageForceCommitted: 0,
  fuzzySeamDropped: 0,
  punctuationOnlyDropped: 0,
  outOfWindowRejected: 0,
  outOfWindowClamped: 0,
}

interface SuspiciousDropSample extends AgreementWord {
  lastCommittedTime: Seconds
}

export interface SeamDedupSample
  extends Pick<SeamNgramMeasure, 'n' | 'meanStartDeltaSec' | 'maxStartDeltaSec' | 'overlapFraction'> {
  outcome: 'cut' | 'kept'
  text: string
  otherPredicateDisagreed: boolean
}

export type DropStats = typeof NO_DROPS & {
  outOfWindowSamples: WindowBoundsSample[]
  /** The latest ones. */
  suspiciousSamples: SuspiciousDropSample[]
  /** The first ones. */
  dedupSamples: SeamDedupSample[]
}

export function emptyDropStats(): DropStats {
  return { ...NO_DROPS, outOfWindowSamples: [], suspiciousSamples: [], dedupSamples: [] }
}

/** Returns the sum as a new record, whose lists stay within their bounds. */
export function addDropStats(earlier: DropStats, later: Partial<DropStats>): DropStats {
  const { outOfWindowSamples = [], suspiciousSamples = [], dedupSamples = [] } = later
  const sum = {
    ...earlier,
    outOfWindowSamples: [...earlier.outOfWindowSamples, ...outOfWindowSamples].slice(0, MAX_WINDOW_BOUNDS_SAMPLES),
    suspiciousSamples: [...earlier.suspiciousSamples, ...suspiciousSamples].slice(-MAX_SUSPICIOUS_DROP_SAMPLES),
    dedupSamples: [...earlier.dedupSamples, ...dedupSamples].slice(0, MAX_SEAM_DEDUP_SAMPLES),
  }
  for (const counter of Object.keys(NO_DROPS) as (keyof typeof NO_DROPS)[]) sum[counter] += later[counter] ?? 0
  return sum
}
