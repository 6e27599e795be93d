/*
 * Turns the progress of speech recognition and of the diarizer into a stage and a percentage for
 * one callback. Recognition pushes its figures in, while a timer refreshes the diarizer's
 * estimate; both pass through `#update` to `report`, which holds back whatever brings no news.
 * When the engines run in turn, `endRecognition` has to come before `followDiarizer`, because it
 * switches the stage and the stretch of the bar.
 */
import type { TranscriptionStage } from '@bridge/namespaces/offline/transcribe'
import { diarizeMsPerAudioMinute } from '@main/offline/speakers/pace'
import {
  combinedTranscribePercent,
  type DiarizeProgress,
  diarizePercentWithWindows,
  estimatedDiarizePercent,
} from '@shared/speakers/progress'
import { SECOND, type Seconds } from '@shared/time/durations'

const ESTIMATE_INTERVAL_MS = SECOND
/** The stretch of the bar that each engine fills when they run one after the other. */
const SERIAL = { recognition: { from: 10, points: 70 }, speakers: { from: 80, points: 18 } }
/**
 * Caps what `#update` sends. A higher figure has to come from a direct call of `report`.
 */
const LAST_BEFORE_DONE = 99

/** Joins the progress of both engines into one figure that never moves back. */
export class TranscriptionProgress {
  #recognition = 0
  #isRecognized = false
  #speakers: { startedAt: number; windows?: DiarizeProgress; isDone?: boolean } | null = null
  #last = { stage: '', percent: 0 }

  constructor(
    private readonly isParallel: boolean,
    private readonly audioSec: Seconds | null,
    private readonly send: (stage: TranscriptionStage, percent: number) => void,
  ) {}

  /**
   * A new stage is sent even without a gain, but with the highest figure so far: after 80 in one
   * stage, a 10 in the next goes out as 80.
   */
  report(stage: TranscriptionStage, percent: number): void {
    if (stage === this.#last.stage && percent <= this.#last.percent) return
    this.#last = { stage, percent: Math.max(percent, this.#last.percent) }
    this.send(stage, this.#last.percent)
  }

  setRecognition(percent: number): void {
    this.#recognition = percent
    this.#update()
  }

  /**
   * Sends nothing itself. The next update shows the new stage.
   */
  endRecognition(): void {
    this.#recognition = 100
    this.#isRecognized = true
  }

  /** The diarizer says little while it works, so its share is estimated from the time that passes. */
  async followDiarizer<Result>(diarize: (onProgress: (windows: DiarizeProgress) => void) => Promise<Result>) {
    // The callback below writes into this same object, so the next tick of the timer sees the new
    // windows.
    const speakers = { startedAt: performance.now(), windows: undefined as DiarizeProgress | undefined, isDone: false }
    this.#speakers = speakers
    const timer = setInterval(() => this.#update(), ESTIMATE_INTERVAL_MS)
    try {
      this.#update()
      const result = await diarize((windows) => {
        speakers.windows = windows
      })
      speakers.isDone = true
      return result
    } finally {
      // Also runs when the diarizer fails; otherwise the timer would go on sending estimates.
      clearInterval(timer)
    }
  }

  #update(): void {
    const stage = this.#isRecognized ? 'diarizing' : 'transcribing'
    this.report(stage, Math.min(LAST_BEFORE_DONE, this.#percent()))
  }

  #percent(): number {
    if (this.isParallel) return combinedTranscribePercent(this.#recognition, this.#speakersPercent())
    const { from, points } = this.#isRecognized ? SERIAL.speakers : SERIAL.recognition
    const share = this.#isRecognized ? this.#speakersPercent() : this.#recognition
    // Half of recognition gives 10 + 35 = 45, and half of the speakers 80 + 9 = 89.
    return from + Math.round((share / 100) * points)
  }

  #speakersPercent(): number {
    if (!this.#speakers) return 0
    const { startedAt, windows, isDone } = this.#speakers
    // Without a length there is nothing to estimate from, so the share counts as full.
    if (isDone || !this.audioSec) return 100
    const estimate = estimatedDiarizePercent(performance.now() - startedAt, this.audioSec, diarizeMsPerAudioMinute())
    return diarizePercentWithWindows(estimate, windows)
  }
}
