/**
 * Decodes a saved recording again, whole or where its live text has gaps and seams, and merges the two. It gives way
 * to a meeting that records on this computer, and knows nothing of files, engines or settings.
 */
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { TranscriptCheck } from '@shared/recordings/transcript'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { lengthOf } from '@shared/time/spans'
import type { PassSegment } from './lines'
import { findLostStretches, repairLostSpeech } from './lost-speech'
import { type DecodedWindow, mergeFullPass, mergeGapFill } from './merge'
import { type PassPlan, type PlanInput, planFinalPass, predictMs } from './plan'
import type { Turn } from './turns'
import type { PassWindow } from './windows'

const MEETING_POLL_MS = 250
const INTERRUPTED = 'PASS_INTERRUPTED'

export interface PassInput extends PlanInput {
  isMeetingRecording(): boolean
  /** Returns the lines heard, on the recording's timeline. `onProgress` takes 0 to 100. */
  transcribeWindow(window: PassWindow, onProgress: (percent: number) => void): Promise<PassSegment[]>
  /** Makes the running `transcribeWindow` reject. */
  cancelRun(): void
  onState?(state: TranscriptCheck): void
  sleep(ms: Milliseconds): Promise<unknown>
  /** Others may have to be finished before this recording. The caller ends its turn. */
  turn?: Turn
  /** Ends the pass as a failure. */
  signal?: AbortSignal
}

export interface PassResult {
  mode: PassPlan['mode']
  segments: PassSegment[]
  changed: boolean
  /** With a failure, `segments` are the live ones. */
  failed: string | null
  /** More than 1 when a meeting interrupted the decoding. */
  runs: number
  /** How much of the recording was not decoded again, so that its live text stands alone. */
  uncheckedSec: Seconds
}

/** Never rejects. */
export async function runFinalTranscriptPass(input: PassInput): Promise<PassResult> {
  return new FinalPass(input, await planFinalPass(input)).run()
}

class FinalPass {
  #runs = 0
  #checkedSec: Seconds = 0

  constructor(
    private readonly input: PassInput,
    private readonly plan: PassPlan,
  ) {}

  async run(): Promise<PassResult> {
    const { mode } = this.plan
    const live = this.input.segments
    try {
      const checked = await this.#checkBetweenMeetings()
      // A recording needs a line, even if that only says that nothing could be transcribed.
      const segments = checked.length > 0 ? checked : live
      const uncheckedSec = Math.max(0, this.input.durationSec - this.#checkedSec)
      return {
        mode,
        segments,
        changed: textOf(segments) !== textOf(live),
        failed: null,
        runs: this.#runs,
        uncheckedSec,
      }
    } catch (error) {
      const uncheckedSec = this.input.durationSec
      return { mode, segments: live, changed: false, failed: errorMessage(error), runs: this.#runs, uncheckedSec }
    }
  }

  async #checkBetweenMeetings(): Promise<PassSegment[]> {
    for (;;) {
      await this.#waitForTurn()
      this.#runs++
      this.#checkedSec = 0
      try {
        return await (this.plan.mode === 'full' ? this.#checkWhole() : this.#checkGaps())
      } catch (error) {
        if (errorCode(error) !== INTERRUPTED) throw error
      }
    }
  }

  async #waitForTurn(): Promise<void> {
    const { isMeetingRecording, turn, sleep, signal } = this.input
    const mustWait = () => isMeetingRecording() || turn?.hasCome() === false
    if (mustWait()) this.#report('waiting', null, null)
    while (mustWait() && !signal?.aborted) await sleep(MEETING_POLL_MS)
    signal?.throwIfAborted()
  }

  async #checkWhole(): Promise<PassSegment[]> {
    const { segments: live, durationSec } = this.input
    const heard = await this.#decode({ start: 0, end: durationSec, reason: 'gap' }, this.#beginChecking())
    this.#checkedSec = durationSec
    return this.#hearLostSpeech(mergeFullPass(live, heard, durationSec), heard)
  }

  async #checkGaps(): Promise<PassSegment[]> {
    const { segments: live, durationSec, speed } = this.input
    const reportPercent = this.#beginChecking()
    const results: DecodedWindow[] = []
    let percentDone = 0
    for (const window of this.plan.windows) {
      const share = predictMs([window], speed) / this.plan.predictedMs
      const report = (percent: number) => reportPercent(percentDone + percent * share)
      // On a busy computer a decode can run out of time, and nothing else has the words of a gap.
      const lines = (await this.#decodeOrNull(window, report)) ?? (await this.#decodeOrNull(window, report))
      if (lines) this.#checkedSec += lengthOf(window)
      results.push({ window, lines })
      percentDone += 100 * share
      reportPercent(percentDone)
    }
    const merged = mergeGapFill(live, results, durationSec)
    return this.#hearLostSpeech(merged, merged)
  }

  /** `heard` is what is compared with the live text. */
  async #hearLostSpeech(merged: PassSegment[], heard: PassSegment[]): Promise<PassSegment[]> {
    const { segments: live, durationSec } = this.input
    const runs = []
    for (const lost of await findLostStretches(live, heard, durationSec)) {
      runs.push({ ...lost, lines: await this.#decodeOrNull({ ...lost.window, reason: 'gap' }) })
    }
    return runs.length > 0 ? repairLostSpeech(merged, runs, durationSec).segments : merged
  }

  /** Returns the function that reports progress. */
  #beginChecking(): (percent: number) => void {
    const startedAt = Date.now()
    let reported = 0
    this.#report('checking', startedAt, reported)
    return (percent) => {
      const whole = Math.min(100, Math.round(percent))
      if (whole <= reported) return
      reported = whole
      this.#report('checking', startedAt, whole)
    }
  }

  #decodeOrNull(window: PassWindow, onProgress: (percent: number) => void = () => {}): Promise<PassSegment[] | null> {
    return this.#decode(window, onProgress).catch((error: unknown) => {
      if (errorCode(error) === INTERRUPTED || this.input.signal?.aborted) throw error
      return null
    })
  }

  async #decode(window: PassWindow, onProgress: (percent: number) => void): Promise<PassSegment[]> {
    const { transcribeWindow, cancelRun, sleep, signal } = this.input
    const mustStop = () => this.input.isMeetingRecording() || signal?.aborted
    if (!mustStop()) {
      const decode = transcribeWindow(window, onProgress)
      let isSettled = false
      const settled = Promise.allSettled([decode]).then(() => {
        isSettled = true
      })
      while (!isSettled && !mustStop()) await Promise.race([settled, sleep(MEETING_POLL_MS)])
      if (isSettled) return decode
      cancelRun()
      await settled
    }
    throw new AppError(INTERRUPTED, 'The check was interrupted')
  }

  #report(state: TranscriptCheck['state'], startedAt: number | null, percent: number | null): void {
    const { mode, predictedMs: estimateMs } = this.plan
    this.input.onState?.({ state, mode, estimateMs, percent, startedAt })
  }
}

function textOf(lines: PassSegment[]): string {
  return lines.flatMap(({ text }) => text.trim() || []).join(' ')
}
