import { createLogger } from '@node/log'
import type { WhisperWord } from '@node/speech/transcriber'
import type { TimeSpan } from '@shared/time/spans'
import {
  bucketIsSpeechBearing,
  createSpeechEnergyTimeline,
  ENERGY_BUCKET_SEC,
  measureSpan,
  observeEnergyFrame,
} from '../../audio/energy-timeline'
import {
  createSilenceGateState,
  describeSilenceGate,
  evaluateDecodeGate,
  FLOOR_PRIMING_SEC,
  observeFrame,
  speechThresholdRms,
} from '../../audio/silence-gate'
import { dropKnownHallucinationsOnQuietAudio } from '../../guards/live-hallucinations'
import { describeSuppression, dropWordsOnSilentSpans } from '../../guards/silent-spans'

const log = createLogger('WhisperStreamingService')

/** Enough for a soft first or last syllable. */
export const KEPT_SILENCE_SEC = 1

/** Follows how loud a session is, to skip decodes of silence and to withhold the words that whisper invents there. */
export class SessionLoudness {
  readonly #timeline = createSpeechEnergyTimeline()
  #gate = createSilenceGateState()

  /** Every frame of the session goes here or to `skip`, in order. */
  observe(frame: Int16Array): void {
    observeEnergyFrame(this.#timeline, this.#gate.samplesObserved, frame, speechThresholdRms(this.#gate))
    this.#gate = observeFrame(this.#gate, frame)
  }

  /** Keeps the clock right past frames that will never be decoded. */
  skip(frames: Int16Array[]): void {
    const samples = frames.reduce((sum, frame) => sum + frame.length, 0)
    this.#gate = { ...this.#gate, samplesObserved: this.#gate.samplesObserved + samples }
  }

  /** Counts as a decode when it returns true. */
  allowsDecode({ force }: { force: boolean }): boolean {
    const { decode, state } = evaluateDecodeGate(this.#gate, { force })
    this.#gate = state
    return decode
  }

  /**
   * Whisper invents words for a long silence beside speech, and `keepSpoken` would let them through with the real ones.
   * A window without any speech stays whole.
   */
  withoutSilentEnds(window: TimeSpan): TimeSpan {
    let first = Math.floor(window.start / ENERGY_BUCKET_SEC)
    let last = Math.round(window.end / ENERGY_BUCKET_SEC) - 1
    while (first <= last && !bucketIsSpeechBearing(this.#timeline, first)) first++
    while (first <= last && !bucketIsSpeechBearing(this.#timeline, last)) last--
    if (first > last) return window
    return {
      start: Math.max(window.start, first * ENERGY_BUCKET_SEC - KEPT_SILENCE_SEC),
      end: Math.min(window.end, (last + 1) * ENERGY_BUCKET_SEC + KEPT_SILENCE_SEC),
    }
  }

  isSilent({ start, end }: TimeSpan): boolean {
    const { measured, speechBuckets } = measureSpan(this.#timeline, start, end)
    return measured && speechBuckets === 0
  }

  /** The words are in session time. */
  keepSpoken(words: WhisperWord[]): WhisperWord[] {
    const known = dropKnownHallucinationsOnQuietAudio(this.#timeline, words, {
      gateSamplesObserved: this.#gate.samplesObserved,
      currentThresholdRms: speechThresholdRms(this.#gate),
    })
    const silent = dropWordsOnSilentSpans(this.#timeline, known.kept, { suppressFromSec: FLOOR_PRIMING_SEC })
    for (const word of [...known.suppressed, ...silent.suppressed]) log.info(`withheld ${describeSuppression(word)}`)
    return silent.kept
  }

  describe(): string {
    return describeSilenceGate(this.#gate)
  }
}
