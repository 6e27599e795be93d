/*
 * Turns frames and transcripts into the times of the last signs of life, and hands them to the
 * shared idle decision. Frames and transcripts move the times forward, `restart` forgives a gap,
 * and `decide` reads them without changing them.
 */
import { MicSpeechMeter } from '@renderer/lib/audio/meters/mic-speech-meter'
import { SustainedSoundMeter } from '@renderer/lib/audio/meters/sustained-sound-meter'
import { getDesktopSetting } from '@renderer/lib/settings'
import { decideMeetingIdle, type IdleDecision, type IdleThresholds } from '../../idle-decision'

const DEFAULT_IDLE_LIMIT_MIN = 15

/** The warning comes after two thirds of the limit. */
export function readIdleThresholds(): IdleThresholds {
  // Text that is no number becomes `NaN`, fails the comparison and gives the default, as a
  // negative value does. 0 is kept.
  const stored = Number(getDesktopSetting('recording_idle_limit_min'))
  const autopauseSec = (stored >= 0 ? stored : DEFAULT_IDLE_LIMIT_MIN) * 60
  // The default of 15 minutes gives 900 seconds, with the warning at 600.
  return { warningSec: Math.round((autopauseSec * 2) / 3), autopauseSec }
}

/** Remembers when a recording last showed a sign of life. */
export class IdleWatch {
  readonly #micSpeech = new MicSpeechMeter()
  readonly #sustainedSound = new SustainedSoundMeter()
  /**
   * Starts at the present, or a new recording would look idle from its first tick.
   */
  #lastTranscriptAtMs = performance.now()
  #lastMicSpeechAtMs = 0
  #lastLoudAudioAtMs = 0
  #lastAudiblePcmAtMs = performance.now()

  onFrame(samples: Int16Array, micRms: number, isAudible: boolean): void {
    const now = performance.now()
    if (this.#micSpeech.sample(micRms, now)) this.#lastMicSpeechAtMs = now
    if (this.#sustainedSound.feed(samples)) this.#lastLoudAudioAtMs = now
    if (isAudible) this.#lastAudiblePcmAtMs = now
  }

  onTranscript(): void {
    this.#lastTranscriptAtMs = performance.now()
  }

  /** What lies before was no idle time: a pause, or a sleep of the computer. */
  restart(): void {
    this.#lastTranscriptAtMs = performance.now()
    this.#lastAudiblePcmAtMs = performance.now()
  }

  /**
   * The limits are read each time, so a changed setting counts from the next decision.
   */
  decide(): IdleDecision {
    return decideMeetingIdle({
      engine: 'cloud',
      nowMs: performance.now(),
      lastTranscriptAtMs: this.#lastTranscriptAtMs,
      lastMicSpeechAtMs: this.#lastMicSpeechAtMs,
      lastLoudAudioAtMs: this.#lastLoudAudioAtMs,
      lastAudiblePcmAtMs: this.#lastAudiblePcmAtMs,
      ...readIdleThresholds(),
    })
  }
}
