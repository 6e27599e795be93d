import { MINUTE, type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

/** A shorter stretch says more about the start of the engine than about its speed. */
const SHORTEST_MEASURED: Seconds = 30

/** How fast this computer transcribes, as the last recording showed. */
export class TranscriptionPace {
  /** Seconds of sound in a second. At first that of an ordinary processor. */
  #speed = 4

  measured(sound: Seconds, took: Milliseconds): void {
    if (sound >= SHORTEST_MEASURED && took > 0) this.#speed = (sound * SECOND) / took
  }

  minutesFor(sound: Seconds): number {
    return Math.max(1, Math.ceil((sound * SECOND) / this.#speed / MINUTE))
  }
}
