/** The loudness of every 100 ms of a live session's last ten minutes, in fixed memory. */

import { SAMPLE_RATE } from '@node/speech/wav-file'
import type { Seconds } from '@shared/time/durations'
import { overlapOf } from '@shared/time/spans'
import { framePeak, frameRms, reachesThreshold, type Samples } from './silence-gate'

export const ENERGY_BUCKET_SAMPLES = 1600
export const ENERGY_BUCKET_SEC = ENERGY_BUCKET_SAMPLES / SAMPLE_RATE
/**
 * 6000 buckets of 0.1 s are 600 s. The arrays never grow beyond this.
 */
const ENERGY_HISTORY_BUCKETS = 6000

/** A ring: bucket `b` of the session lives in slot `b % ENERGY_HISTORY_BUCKETS`. */
export interface SpeechEnergyTimeline {
  /**
   * Sums rather than averages, so that frames of different lengths can share a bucket. They are
   * divided by the sample count on reading.
   */
  readonly sumSquares: Float64Array
  /**
   * Zero means that nothing was measured in this bucket.
   */
  readonly sampleCounts: Int32Array
  readonly peaks: Float64Array
  /** The speech threshold at the time of each sample, summed. */
  readonly thresholdWeighted: Float64Array
  /**
   * One past the newest bucket. The ring holds the 6000 buckets before it, and the number never
   * goes down.
   */
  nextBucket: number
  /**
   * The end of the furthest frame so far, counted from the start of the session.
   */
  observedSamples: number
}

/**
 * Check `measured` first: the levels are NaN without it, and every comparison with NaN is false.
 */
export interface SpanMeasure {
  measured: boolean
  buckets: number
  rms: number
  maxBucketRms: number
  maxPeak: number
  thresholdRms: number
  speechBuckets: number
}

interface Bucket {
  index: number
  samples: number
  rms: number
  peak: number
  thresholdRms: number
}

const UNMEASURED: SpanMeasure = {
  measured: false,
  buckets: 0,
  rms: Number.NaN,
  maxBucketRms: Number.NaN,
  maxPeak: Number.NaN,
  thresholdRms: Number.NaN,
  speechBuckets: 0,
}

export function createSpeechEnergyTimeline(): SpeechEnergyTimeline {
  return {
    sumSquares: new Float64Array(ENERGY_HISTORY_BUCKETS),
    sampleCounts: new Int32Array(ENERGY_HISTORY_BUCKETS),
    peaks: new Float64Array(ENERGY_HISTORY_BUCKETS),
    thresholdWeighted: new Float64Array(ENERGY_HISTORY_BUCKETS),
    nextBucket: 0,
    observedSamples: 0,
  }
}

/**
 * Spreads a frame over the buckets it touches, in proportion to the overlap. A frame of 512
 * samples from sample 1536 gives 64 samples to bucket 0 and 448 to bucket 1.
 */
export function observeEnergyFrame(
  timeline: SpeechEnergyTimeline,
  firstSample: number,
  frame: Samples,
  thresholdRms: number,
): void {
  // A negative position would lead to a negative slot, and a position that isn't finite has no
  // bucket.
  if (frame.length === 0 || !Number.isFinite(firstSample) || firstSample < 0) return
  const { sumSquares, sampleCounts, peaks, thresholdWeighted } = timeline
  // One level stands for the whole frame, so each bucket gets the same mean square, weighted by
  // its share of the samples.
  const meanSquare = frameRms(frame) ** 2
  const peak = framePeak(frame)
  const frameSpan = { start: firstSample, end: firstSample + frame.length }
  for (
    let bucket = Math.floor(firstSample / ENERGY_BUCKET_SAMPLES);
    bucket * ENERGY_BUCKET_SAMPLES < frameSpan.end;
    bucket++
  ) {
    // Must come before the sums below, which would otherwise add to what the slot held ten minutes
    // ago.
    advanceTo(timeline, bucket)
    // A late frame can be older than the history. Its slot now belongs to a newer bucket, which
    // must not be touched.
    if (bucket < firstRetainedBucket(timeline)) continue
    const slot = bucket % ENERGY_HISTORY_BUCKETS
    const start = bucket * ENERGY_BUCKET_SAMPLES
    const samples = overlapOf(frameSpan, { start, end: start + ENERGY_BUCKET_SAMPLES })
    sumSquares[slot] = (sumSquares[slot] ?? 0) + meanSquare * samples
    sampleCounts[slot] = (sampleCounts[slot] ?? 0) + samples
    // The peak is not located within the frame, so every bucket that the frame touches gets it.
    peaks[slot] = Math.max(peaks[slot] ?? 0, peak)
    thresholdWeighted[slot] = (thresholdWeighted[slot] ?? 0) + thresholdRms * samples
  }
  // A late frame must not move the end back.
  timeline.observedSamples = Math.max(timeline.observedSamples, frameSpan.end)
}

export function retainedFromSec(timeline: SpeechEnergyTimeline): Seconds {
  return firstRetainedBucket(timeline) * ENERGY_BUCKET_SEC
}

export function observedToSec(timeline: SpeechEnergyTimeline): Seconds {
  return timeline.observedSamples / SAMPLE_RATE
}

/** What was not measured counts as speech, so that no word is dropped for it. */
export function bucketIsSpeechBearing(timeline: SpeechEnergyTimeline, index: number): boolean {
  const bucket = readBucket(timeline, index)
  return !bucket || bearsSpeech(bucket, 0)
}

/**
 * Measures whole buckets: one that the span only touches counts in full. `thresholdFloor` raises
 * lower thresholds, both in the mean and in the count of speech buckets.
 */
export function measureSpan(
  timeline: SpeechEnergyTimeline,
  from: Seconds,
  to: Seconds,
  thresholdFloor = 0,
): SpanMeasure {
  const buckets = readBuckets(timeline, from, to)
  if (!buckets) return UNMEASURED
  // Can't be zero here: the range has at least one bucket, and a bucket without samples makes
  // `readBuckets` return null.
  const samples = buckets.reduce((sum, bucket) => sum + bucket.samples, 0)
  // Weighted by samples. For the level, squares are averaged: equal buckets of 0.1 and 0.3 give
  // √0.05, about 0.22, and not 0.2.
  const mean = (valueIn: (bucket: Bucket) => number) =>
    buckets.reduce((sum, bucket) => sum + valueIn(bucket) * bucket.samples, 0) / samples
  return {
    measured: true,
    buckets: buckets.length,
    rms: Math.sqrt(mean(({ rms }) => rms ** 2)),
    maxBucketRms: Math.max(...buckets.map(({ rms }) => rms)),
    maxPeak: Math.max(...buckets.map(({ peak }) => peak)),
    thresholdRms: mean(({ thresholdRms }) => Math.max(thresholdRms, thresholdFloor)),
    speechBuckets: buckets.filter((bucket) => bearsSpeech(bucket, thresholdFloor)).length,
  }
}

/** Null when the history holds no speech outside the span. */
export function secondsToNearestSpeech(timeline: SpeechEnergyTimeline, from: Seconds, to: Seconds): Seconds | null {
  if (!isValidSpan(from, to)) return null
  const { first, end } = bucketRange(from, to)
  const hasSpeech = (index: number) => {
    const bucket = readBucket(timeline, index)
    return bucket !== null && bearsSpeech(bucket, 0)
  }
  // The longer side sets the limit. The shorter one runs out of the history earlier, where
  // `readBucket` returns null and so counts as no speech.
  const reach = Math.max(first - firstRetainedBucket(timeline), timeline.nextBucket - end)
  for (let distance = 0; distance < reach; distance++) {
    // Looks one bucket further on both sides at each step, so the first hit is the nearest. Speech
    // right beside the span gives 0.1 s, not 0.
    if (hasSpeech(first - 1 - distance) || hasSpeech(end + distance)) return (distance + 1) * ENERGY_BUCKET_SEC
  }
  return null
}

/** The level that `share` (0 to 1) of the history lies under. */
export function retainedRmsPercentile(timeline: SpeechEnergyTimeline, share: number): number | null {
  const levels: number[] = []
  for (let index = firstRetainedBucket(timeline); index < timeline.nextBucket; index++) {
    const bucket = readBucket(timeline, index)
    if (bucket) levels.push(bucket.rms)
  }
  // With 10 levels, a share of 0.5 picks position 5, and 1 is held at position 9. An empty history
  // gives position -1, which reads as null.
  const position = Math.min(levels.length - 1, Math.max(0, Math.floor(levels.length * share)))
  // A typed array sorts by number, where a plain array would sort the levels as text.
  return Float64Array.from(levels).sort()[position] ?? null
}

/** Null when a part of the span was not measured. */
export function secondsAtLevel(
  timeline: SpeechEnergyTimeline,
  from: Seconds,
  to: Seconds,
  levelRms: number,
): Seconds | null {
  // Only the part inside the span counts: from 0.25 to 0.4 s, bucket 2 adds 0.05 s and bucket 3
  // adds 0.1 s.
  const secondsIn = ({ index }: Bucket) =>
    overlapOf({ start: from, end: to }, { start: index * ENERGY_BUCKET_SEC, end: (index + 1) * ENERGY_BUCKET_SEC })
  const loud = readBuckets(timeline, from, to)?.filter(({ rms }) => rms >= levelRms)
  // A measured span without loud buckets gives 0, which is not the same as null.
  return loud?.reduce((sum, bucket) => sum + secondsIn(bucket), 0) ?? null
}

function firstRetainedBucket({ nextBucket }: SpeechEnergyTimeline): number {
  return Math.max(0, nextBucket - ENERGY_HISTORY_BUCKETS)
}

/** Empties the slots up to `bucket`, so that skipped buckets don't read as the old ones in their place. */
function advanceTo(timeline: SpeechEnergyTimeline, bucket: number): void {
  const { sumSquares, sampleCounts, peaks, thresholdWeighted } = timeline
  // After a long gap each slot is cleared once: from `nextBucket` 10 to bucket 7009, the loop
  // starts at 1010 and runs 6000 times. For a bucket already reached it doesn't run.
  for (let index = Math.max(timeline.nextBucket, bucket + 1 - ENERGY_HISTORY_BUCKETS); index <= bucket; index++) {
    for (const values of [sumSquares, sampleCounts, peaks, thresholdWeighted])
      values[index % ENERGY_HISTORY_BUCKETS] = 0
  }
  timeline.nextBucket = Math.max(timeline.nextBucket, bucket + 1)
}

/**
 * The only place that turns an index into data, so the check of the history is made here for all
 * readers.
 */
function readBucket(timeline: SpeechEnergyTimeline, index: number): Bucket | null {
  const slot = index % ENERGY_HISTORY_BUCKETS
  const samples = timeline.sampleCounts[slot]
  // Each slot is shared by buckets 6000 apart. Without the two range checks, an index outside the
  // history would read another bucket's data.
  if (!samples || index < firstRetainedBucket(timeline) || index >= timeline.nextBucket) return null
  return {
    index,
    samples,
    rms: Math.sqrt((timeline.sumSquares[slot] ?? 0) / samples),
    peak: timeline.peaks[slot] ?? 0,
    thresholdRms: (timeline.thresholdWeighted[slot] ?? 0) / samples,
  }
}

/** Null unless every bucket of the span has data. */
function readBuckets(timeline: SpeechEnergyTimeline, from: Seconds, to: Seconds): Bucket[] | null {
  if (!isValidSpan(from, to)) return null
  const { first, end } = bucketRange(from, to)
  const buckets: Bucket[] = []
  for (let index = first; index < end; index++) {
    const bucket = readBucket(timeline, index)
    if (!bucket) return null
    buckets.push(bucket)
  }
  return buckets
}

/** Counted in whole samples: in seconds, 0.3 / 0.1 is less than 3. */
function bucketRange(from: Seconds, to: Seconds): { first: number; end: number } {
  // 0.3 s is 4800 samples, which is position 3 exactly.
  const positionOf = (time: Seconds) => Math.round(time * SAMPLE_RATE) / ENERGY_BUCKET_SAMPLES
  const first = Math.floor(positionOf(from))
  // An empty span still gets the bucket it lies in: 0.5 to 0.5 s gives bucket 5.
  return { first, end: Math.max(first + 1, Math.ceil(positionOf(to))) }
}

/**
 * NaN fails the comparisons, and a finite `to` keeps `from` finite as well.
 */
function isValidSpan(from: Seconds, to: Seconds): boolean {
  return from >= 0 && to >= from && Number.isFinite(to)
}

/**
 * The threshold is the one that applied while the bucket was recorded, unless the floor is higher.
 */
function bearsSpeech(bucket: Bucket, thresholdFloor: number): boolean {
  return reachesThreshold(bucket, Math.max(bucket.thresholdRms, thresholdFloor))
}
