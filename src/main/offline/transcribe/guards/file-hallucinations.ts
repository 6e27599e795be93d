/** Takes known hallucinations out of a file's transcript where nobody spoke. */
import { mapInSlices } from '@main/map-in-slices'
import type { WhisperSegment } from '@node/speech/transcriber'
import { SAMPLE_RATE } from '@node/speech/wav-file'
import type { Seconds } from '@shared/time/durations'
import { gapsIn, lengthOf, overlapOf, type TimeSpan } from '@shared/time/spans'
import { framePeak, frameRms, speechThresholdRms } from '../audio/silence-gate'
import { isKnownHallucinationText } from './known-hallucinations'

/** Less than the shortest word, more than a click. */
export const MIN_SPOKEN_SEC = 0.15

const BUCKET_SAMPLES = 800
const GUARD_BAND_SEC = 1
/** About 34 dB under the loudest moment nearby lie breath and echo. */
const SPEECH_LEVEL_SHARE = 0.02
/** Twice whisper's window. The times of a longer segment can't be trusted. */
const LONGEST_JUDGED_SEC = 60

/** Returns fractions from -1 to 1 at 16 kHz. */
type SampleReader = (start: Seconds, end: Seconds) => Promise<Float32Array>

interface FileVerdict {
  quiet: boolean
  loudestBucketRms: number
  loudestPeak: number
  thresholdRms: number
  spokenSec: Seconds
  speechLevelRms: number
}

interface DroppedSegment {
  segment: WhisperSegment
  verdict: FileVerdict
}

/** Never throws: a segment whose audio can't be read stays. */
export async function dropHallucinatedSegments(
  segments: WhisperSegment[],
  readSamples: SampleReader,
): Promise<{ kept: WhisperSegment[]; dropped: DroppedSegment[] }> {
  const isKnown = await mapInSlices(segments, ({ text }) => isKnownHallucinationText(text))
  const suspects = new Set(segments.filter((_, index) => isKnown[index]))
  // A suspect claims no audio, or two of them on one spoken "Thank you." would remove each other.
  const neighbours = segments.filter((segment) => segment.text.trim() && !suspects.has(segment))
  const dropped: DroppedSegment[] = []
  for (const segment of suspects) {
    const verdict = await judgeSegmentQuiet(segment, neighbours, readSamples).catch(() => null)
    if (verdict?.quiet) dropped.push({ segment, verdict })
  }
  const gone = new Set(dropped.map(({ segment }) => segment))
  return { kept: segments.filter((segment) => !gone.has(segment)), dropped }
}

export function describeDroppedSegment({ segment, verdict }: DroppedSegment): string {
  return [
    `${segment.text.trim().length} letters [${segment.start.toFixed(2)}-${segment.end.toFixed(2)}]`,
    `loudestBucketRms=${verdict.loudestBucketRms.toFixed(1)}`,
    `peak=${verdict.loudestPeak.toFixed(0)}`,
    `speechThresholdRms=${verdict.thresholdRms.toFixed(1)}`,
    `spokenSec=${verdict.spokenSec.toFixed(2)}`,
    `speechLevelRms=${verdict.speechLevelRms.toFixed(0)}`,
  ].join(' ')
}

async function judgeSegmentQuiet(
  segment: TimeSpan,
  neighbours: TimeSpan[],
  readSamples: SampleReader,
): Promise<FileVerdict | null> {
  if (!(lengthOf(segment) >= 0 && lengthOf(segment) <= LONGEST_JUDGED_SEC)) return null
  const judged = { start: Math.max(0, segment.start - GUARD_BAND_SEC), end: segment.end + GUARD_BAND_SEC }
  const all = buckets(await readSamples(judged.start, judged.end), judged.start)
  if (all.length === 0) return null

  const levels = all.map(({ rms }) => rms)
  const loudestBucketRms = Math.max(...levels)
  const thresholdRms = speechThresholdRms({ noiseFloorRms: Math.min(...levels) })
  const speechLevelRms = Math.max(thresholdRms, loudestBucketRms * SPEECH_LEVEL_SHARE)
  // Speech inside the segment itself always counts: a neighbour's times may reach over it.
  const claims = neighbours.filter((other) => overlapOf(other, judged) > 0).flatMap((other) => gapsIn(other, [segment]))
  const unclaimed = all.filter(({ rms }) => rms >= speechLevelRms).flatMap((bucket) => gapsIn(bucket, claims))
  const spokenSec = unclaimed.reduce((sum, span) => sum + lengthOf(span), 0)
  const loudestPeak = Math.max(...all.map(({ peak }) => peak))
  return { quiet: spokenSec < MIN_SPOKEN_SEC, loudestBucketRms, loudestPeak, thresholdRms, spokenSec, speechLevelRms }
}

function buckets(samples: Float32Array, startSec: Seconds): (TimeSpan & { rms: number; peak: number })[] {
  return Array.from({ length: Math.ceil(samples.length / BUCKET_SAMPLES) }, (_, index) => {
    const first = index * BUCKET_SAMPLES
    const frame = samples.subarray(first, first + BUCKET_SAMPLES)
    return {
      start: startSec + first / SAMPLE_RATE,
      end: startSec + (first + frame.length) / SAMPLE_RATE,
      rms: frameRms(frame) * 32_768,
      peak: framePeak(frame) * 32_768,
    }
  })
}
