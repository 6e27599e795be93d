import { MINUTE, type Milliseconds } from '@shared/time/durations'

const SPEECH_RMS = 0.01
const QUIET_RMS = 0.005
/** How long the computer's sound can still be heard in the microphone: the delay of the devices and the room. */
const LEAK_MS = 500
const MIN_FRAMES = 3
const MIN_SHARE = 0.6
/** Turns arrive well within this, also after a reconnect. */
const KEEP_MS = 5 * MINUTE

export type SpeechSource = 'microphone' | 'computer'

/** Who could be heard when: the person at the microphone, or the other side through the computer's sound. */
export class OwnerSpeechTimeline {
  #frames: { posMs: Milliseconds; isOwner: boolean }[] = []
  #lastSystemSoundMs = Number.NEGATIVE_INFINITY

  /** One frame of 100 ms. The microphone counts only while the computer is quiet, so its echo is never the owner. */
  record(posMs: Milliseconds, micRms: number, systemRms: number): void {
    if (systemRms >= QUIET_RMS) this.#lastSystemSoundMs = posMs
    const isOwner = micRms >= SPEECH_RMS && posMs - this.#lastSystemSoundMs > LEAK_MS
    if (isOwner || systemRms >= QUIET_RMS) this.#frames.push({ posMs, isOwner })
    if ((this.#frames[0]?.posMs ?? posMs) < posMs - 2 * KEEP_MS) {
      this.#frames = this.#frames.filter((frame) => frame.posMs >= posMs - KEEP_MS)
    }
  }

  /** Where most of what was heard in this stretch came from: the microphone alone, or the computer. Null when unclear. */
  sourceOf(startMs: Milliseconds, endMs: Milliseconds): SpeechSource | null {
    const heard = this.#frames.filter(({ posMs }) => posMs >= startMs && posMs < endMs)
    const ownerFrames = heard.filter(({ isOwner }) => isOwner).length
    const isMost = (frames: number) => frames >= MIN_FRAMES && frames >= heard.length * MIN_SHARE
    if (isMost(ownerFrames)) return 'microphone'
    return isMost(heard.length - ownerFrames) ? 'computer' : null
  }
}
