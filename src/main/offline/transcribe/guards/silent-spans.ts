/** Withholds live words that lie on silence. Whatever can't be measured stays. */

import type { WhisperWord } from '@node/speech/transcriber'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import {
  measureSpan,
  observedToSec,
  retainedFromSec,
  type SpanMeasure,
  type SpeechEnergyTimeline,
  secondsToNearestSpeech,
} from '../audio/energy-timeline'

/** Word times are rough: a real word may be stamped on the quiet just before it. */
const SPEECH_GUARD_SEC = 0.5

const DIGITAL_SILENCE_MAX_PEAK = 1

export interface SilentSpanSuppression {
  word: WhisperWord
  span: SpanMeasure
  /** The word with its guard band. */
  probe: SpanMeasure
  secondsToNearestSpeech: Seconds | null
}

export interface GuardedWords {
  kept: WhisperWord[]
  suppressed: SilentSpanSuppression[]
}

/**
 * All or nothing, because the words of one real phrase can be stamped far apart. Before `suppressFromSec` the room's
 * noise is unknown, so only digital silence counts.
 */
export function dropWordsOnSilentSpans(
  timeline: SpeechEnergyTimeline,
  words: WhisperWord[],
  { suppressFromSec }: { suppressFromSec: Seconds },
): GuardedWords {
  const suppressed: SilentSpanSuppression[] = []
  for (const word of words) {
    const verdict = judgeQuiet(timeline, word)
    if (!verdict || (word.start < suppressFromSec && verdict.probe.maxPeak > DIGITAL_SILENCE_MAX_PEAK)) {
      return { kept: words, suppressed: [] }
    }
    suppressed.push(verdict)
  }
  return { kept: [], suppressed }
}

/** Returns null for a word with speech on or near it, or that can't be measured. */
export function judgeQuiet(timeline: SpeechEnergyTimeline, word: WhisperWord, floor = 0): SilentSpanSuppression | null {
  const { start, end } = withGuardBand(timeline, word)
  const probe = measureSpan(timeline, start, end, floor)
  return probe.measured && probe.speechBuckets === 0 ? toSuppression(timeline, word, probe, floor) : null
}

/** Returns null when the word's own span was not measured. */
export function toSuppression(
  timeline: SpeechEnergyTimeline,
  word: WhisperWord,
  probe: SpanMeasure,
  floor: number,
): SilentSpanSuppression | null {
  const span = measureSpan(timeline, word.start, word.end, floor)
  if (!span.measured) return null
  return { word, span, probe, secondsToNearestSpeech: secondsToNearestSpeech(timeline, word.start, word.end) }
}

export function withGuardBand(timeline: SpeechEnergyTimeline, span: TimeSpan): TimeSpan {
  const start = Math.max(retainedFromSec(timeline), span.start - SPEECH_GUARD_SEC)
  return { start, end: Math.max(start, Math.min(observedToSec(timeline), span.end + SPEECH_GUARD_SEC)) }
}

export function describeSuppression({ word, span, probe, secondsToNearestSpeech }: SilentSpanSuppression): string {
  return [
    `${word.text.length} letters [${word.start.toFixed(2)}-${word.end.toFixed(2)}]`,
    `spanRms=${span.rms.toFixed(1)}`,
    `loudestBucketRms=${probe.maxBucketRms.toFixed(1)}`,
    `peak=${probe.maxPeak.toFixed(0)}`,
    `speechThresholdRms=${probe.thresholdRms.toFixed(1)}`,
    `probe=${SPEECH_GUARD_SEC.toFixed(1)}s-padded/${probe.buckets}buckets/${probe.speechBuckets}speech`,
    `nearestSpeech=${secondsToNearestSpeech === null ? 'none-in-history' : `${secondsToNearestSpeech.toFixed(1)}s`}`,
  ].join(' ')
}
