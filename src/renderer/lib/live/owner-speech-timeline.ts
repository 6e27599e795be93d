import { MINUTE, type Milliseconds } from '@shared/time/durations'

const SPEECH_RMS = 0.01
const QUIET_RMS = 0.005
/** How long the computer's sound can still be heard in the microphone: the delay of the devices and the room. */
const LEAK_MS = 500
const MIN_OWNER_FRAMES = 3
const MIN_OWNER_SHARE = 0.6
/** Turns arrive well within this, also after a reconnect. */
const KEEP_MS = 5 * MINUTE

/** Who could be heard when: the person at the microphone, or the other side through the computer's sound. */
export class OwnerSpeechTimeline {
  #frames: { posMs: Milliseconds; isOwner: boolean }[] = []
  #lastSystemSoundMs = Number.NEGATIVE_INFINITY

  /** Whether the computer has played anything yet. Without it, everybody is in the room and heard by the microphone. */
  get hasComputerSound(): boolean {
    return Number.isFinite(this.#lastSystemSoundMs)
  }

  /** One frame of 100 ms. The microphone counts only while the computer is quiet, so its echo is never the owner. */
  record(posMs: Milliseconds, micRms: number, systemRms: number): void {
    if (systemRms >= QUIET_RMS) this.#lastSystemSoundMs = posMs
    const isOwner = micRms >= SPEECH_RMS && posMs - this.#lastSystemSoundMs > LEAK_MS
    if (isOwner || systemRms >= QUIET_RMS) this.#frames.push({ posMs, isOwner })
    if ((this.#frames[0]?.posMs ?? posMs) < posMs - 2 * KEEP_MS) {
      this.#frames = this.#frames.filter((frame) => frame.posMs >= posMs - KEEP_MS)
    }
  }

  /** Whether most of what was heard in this stretch came from the microphone alone. */
  isOwnerSpeaking(startMs: Milliseconds, endMs: Milliseconds): boolean {
    const heard = this.#frames.filter(({ posMs }) => posMs >= startMs && posMs < endMs)
    const ownerFrames = heard.filter(({ isOwner }) => isOwner).length
    return ownerFrames >= MIN_OWNER_FRAMES && ownerFrames >= heard.length * MIN_OWNER_SHARE
  }
}
