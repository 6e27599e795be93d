/** Takes known hallucinations out of live words where nobody spoke. */

import type { WhisperWord } from '@node/speech/transcriber'
import { measureSpan, retainedRmsPercentile, type SpeechEnergyTimeline, secondsAtLevel } from '../audio/energy-timeline'
import { FLOOR_PRIMING_SAMPLES } from '../audio/silence-gate'
import { MIN_SPOKEN_SEC } from './file-hallucinations'
import { findCreditPhraseRuns, isKnownHallucinationText } from './known-hallucinations'
import { type GuardedWords, judgeQuiet, type SilentSpanSuppression, toSuppression, withGuardBand } from './silent-spans'

/** About 26 dB under the loudest voice. */
const LIVE_SPEECH_LEVEL_SHARE = 0.05
const LOUD_END_PERCENTILE = 0.95

export function dropKnownHallucinationsOnQuietAudio(
  timeline: SpeechEnergyTimeline,
  words: WhisperWord[],
  { gateSamplesObserved, currentThresholdRms }: { gateSamplesObserved: number; currentThresholdRms: number },
): GuardedWords {
  if (gateSamplesObserved < FLOOR_PRIMING_SAMPLES) return { kept: words, suppressed: [] }
  const floor = Number.isFinite(currentThresholdRms) ? Math.max(0, currentThresholdRms) : 0
  let speechLevel: number | undefined
  const judgeRun = (run: WhisperWord[]) => {
    const quiet = allOrNone(run.map((word) => judgeQuiet(timeline, word, floor)))
    if (quiet) return quiet
    speechLevel ??= Math.max(
      floor,
      (retainedRmsPercentile(timeline, LOUD_END_PERCENTILE) ?? 0) * LIVE_SPEECH_LEVEL_SHARE,
    )
    return judgeRunUnspoken(timeline, run, floor, speechLevel)
  }

  const whole = isKnownHallucinationText(words.map(({ text }) => text).join(' ')) ? judgeRun(words) : null
  const suppressed =
    whole ?? findCreditPhraseRuns(words).flatMap(({ from, to }) => judgeRun(words.slice(from, to)) ?? [])
  const gone = new Set(suppressed.map(({ word }) => word))
  return { kept: words.filter((word) => !gone.has(word)), suppressed }
}

function judgeRunUnspoken(
  timeline: SpeechEnergyTimeline,
  run: WhisperWord[],
  floor: number,
  speechLevel: number,
): SilentSpanSuppression[] | null {
  const { start, end } = withGuardBand(timeline, {
    start: Math.min(...run.map((word) => word.start)),
    end: Math.max(...run.map((word) => word.end)),
  })
  const spokenSec = secondsAtLevel(timeline, start, end, speechLevel)
  if (spokenSec === null || spokenSec >= MIN_SPOKEN_SEC) return null
  const probe = measureSpan(timeline, start, end, floor)
  return allOrNone(run.map((word) => toSuppression(timeline, word, probe, floor)))
}

function allOrNone(verdicts: (SilentSpanSuppression | null)[]): SilentSpanSuppression[] | null {
  return verdicts.every((verdict) => verdict !== null) ? verdicts : null
}
