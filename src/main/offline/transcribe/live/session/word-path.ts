import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { createLogger } from '@node/log'
import { type DecodeOutput, LocalAgreementProcessor } from '@node/speech/agreement/local-agreement'
import { holdBackWindowEdgeWords } from '@node/speech/agreement/seams'
import type { WhisperWord } from '@node/speech/transcriber'
import { SAMPLING_RATE } from '@node/speech/window-wav'
import type { WordDecodeResult, WordDecoder } from '@node/speech/words/word-decoder'
import { errorMessage } from '@shared/errors'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import { DropReport } from './drop-report'
import { FrameQueue } from './frame-queue'
import { DECODE_DRAIN_TIMEOUT_MS, type LivePath, MAX_BACKLOG_SEC, type PathContext } from './live-path'
import { KEPT_SILENCE_SEC, SessionLoudness } from './loudness'
import { MIN_CHUNK_SIZE, type PreviewPace } from './preview-pace'
import { WindowDecoder } from './window-decoder'
import { WordTurns } from './word-turns'

const log = createLogger('WhisperStreamingService')

/** More than the warm server's restarts, so that its switch to the cold decoder costs no window. */
export const MAX_CONSECUTIVE_DECODE_FAILURES = 5

/** An engine that is behind catches up in steps, so that a decode never costs more than usual. */
const MAX_STEP_SEC: Seconds = 10
/** Whisper reads 30 s at a time. */
const MAX_WINDOW_SEC: Seconds = 28
const MIN_PAUSE_SEC: Seconds = 2 * KEPT_SILENCE_SEC
/** Less than this at the very end is not worth a marker. */
const MIN_MARKED_TAIL_SEC: Seconds = 2

interface WordPathNeeds {
  decoder: WordDecoder
  pace: PreviewPace
  decodeLimitMs(windowSec: Seconds): Milliseconds
}

/** Whisper guesses wildly on fewer words. */
const MIN_WORDS_TO_COUNT = 6

/** Decodes a rolling window about once a second, and commits the words that two decodes agree on. */
export class WordPath implements LivePath {
  readonly #waiting = new FrameQueue()
  readonly #loudness = new SessionLoudness()
  readonly #decoder: WindowDecoder
  readonly #pin: LanguagePin
  readonly #turns: WordTurns
  readonly #drops: DropReport
  #agreement = this.#createProcessor(0)
  #loop: Promise<void> | null = null
  #failures = 0
  /** The end of the latest window that was decoded, or skipped as silent. */
  #heardUntilSec: Seconds = 0
  /** Lies in a pause before which every word is committed. */
  #settledUntilSec: Seconds = 0
  #isStopping = false

  constructor(
    private readonly context: PathContext,
    private readonly needs: WordPathNeeds,
  ) {
    this.#decoder = new WindowDecoder(needs.decoder, context.folder)
    this.#pin = new LanguagePin(context.language)
    this.#turns = new WordTurns(context)
    this.#drops = new DropReport(context.sessionId)
  }

  get language(): string | undefined {
    return this.#pin.language
  }

  push(frame: Int16Array): void {
    this.#waiting.push(frame)
    this.#nudge()
  }

  async finish(): Promise<void> {
    const drain = this.#stopLoop().then(() => this.#catchUp())
    await this.#awaitOrAbandon(drain, DECODE_DRAIN_TIMEOUT_MS)

    this.#feed(MAX_STEP_SEC)
    const flush = this.#agreement.finish()
    await this.#awaitOrAbandon(flush, this.needs.decodeLimitMs(this.#windowSec))
    const { committed, finalDecodeError } = await flush
    if (finalDecodeError)
      log.warn(`the final decode of ${this.context.sessionId} failed: ${errorMessage(finalDecodeError)}`)
    if (this.#waiting.receivedSec - this.#heardUntilSec >= MIN_MARKED_TAIL_SEC) {
      // The last window may end in the middle of a word. The check after Stop hears all of it where the marker stands.
      this.#turns.emitWords(holdBackWindowEdgeWords(committed, this.#heardUntilSec), [])
      this.#turns.emitMarker({ start: this.#agreement.bufferTimeOffset, end: this.#waiting.receivedSec })
    } else this.#turns.emitWords(committed, [])
    this.#drops.logTotals(this.#agreement.getDropStats(), this.#loudness.describe())
  }

  async cancel(): Promise<void> {
    if (await settlesWithin(this.#stopLoop(), DECODE_DRAIN_TIMEOUT_MS)) return
    const { sessionId } = this.context
    log.warn(
      `in-flight word decode did not settle within ${DECODE_DRAIN_TIMEOUT_MS}ms of cancel() for session ${sessionId}; tearing down anyway (a late decode result is discarded by the session-staleness guard in runAgreementLoop).`,
    )
    const data = { sessionId, timeoutMs: DECODE_DRAIN_TIMEOUT_MS }
    addBreadcrumb({
      category: 'live_whisper',
      level: 'warning',
      message: 'live_whisper_cancel_decode_drain_timeout',
      data,
    })
  }

  unload(): Promise<void> {
    this.#isStopping = true
    return this.#decoder.unload()
  }

  get #windowSec(): Seconds {
    return this.#waiting.takenSec - this.#agreement.bufferTimeOffset
  }

  get #isDue(): boolean {
    return !this.#isStopping && this.#waiting.waitingSec >= this.needs.pace.stepSec
  }

  #nudge(): void {
    if (this.#loop || !this.#isDue) return
    this.#loop = this.#runAgreementLoop().finally(() => {
      this.#loop = null
      this.#nudge()
    })
  }

  async #runAgreementLoop(): Promise<void> {
    while (this.#isDue) {
      if (this.#waiting.waitingSec > MAX_BACKLOG_SEC) this.#giveUpWindow(this.#waiting.waitingSec - MAX_STEP_SEC)
      const receivedBefore = this.#waiting.receivedSec
      try {
        if (await this.#step()) this.#notePace(this.#waiting.receivedSec - receivedBefore)
        this.#failures = 0
      } catch (error) {
        if (this.#isStopping) return
        this.context.onDecodeError(error)
        if (++this.#failures >= MAX_CONSECUTIVE_DECODE_FAILURES) this.#giveUpWindow()
      }
    }
  }

  /** Returns whether it decoded. Skipped audio stays in the window for the next decode. */
  async #step(): Promise<boolean> {
    this.#feed(Math.max(MIN_CHUNK_SIZE, Math.min(MAX_STEP_SEC, MAX_WINDOW_SEC - this.#windowSec)))
    if (!this.#loudness.allowsDecode({ force: this.#failures > 0 })) {
      this.#heardUntilSec = this.#waiting.takenSec
      return false
    }
    const heardBefore = this.#heardUntilSec
    const { committed, tentative } = await this.#agreement.processIter()
    if (tentative.length === 0) this.#settleAtPause(heardBefore)
    this.#turns.emitWords(committed, holdBackWindowEdgeWords(tentative, this.#waiting.takenSec))
    this.#drops.reportAgeForceCommits(this.#agreement.getDropStats())
    return true
  }

  /**
   * Whisper spreads the words after a long pause over the pause, where they get lost among the committed ones. So once
   * two decodes have heard all that came before a pause, later ones start in it.
   */
  #settleAtPause(previousDecodeEnd: Seconds): void {
    const end = this.#waiting.takenSec
    const pause = { start: Math.min(previousDecodeEnd, end - MIN_PAUSE_SEC), end }
    if (this.#loudness.isSilent(pause)) this.#settledUntilSec = end - KEPT_SILENCE_SEC
  }

  /** The processor gets audio only between decodes, so its window always ends where the waiting sound begins. */
  #feed(seconds: Seconds): void {
    for (const frame of this.#waiting.take(seconds)) {
      this.#loudness.observe(frame)
      this.#agreement.appendAudio(frame)
    }
  }

  async #decode(pcm: Int16Array, prompt: string): Promise<DecodeOutput> {
    const window = { start: this.#agreement.bufferTimeOffset, end: this.#waiting.takenSec }
    const spoken = this.#loudness.withoutSilentEnds({ ...window, start: Math.max(window.start, this.#settledUntilSec) })
    const [from, to] = [spoken.start, spoken.end].map((time) => Math.round((time - window.start) * SAMPLING_RATE))
    const result = await this.#decoder.decode(pcm.subarray(from, to), prompt, this.#pin.language ?? 'auto')
    this.#heardUntilSec = window.end
    const { wordsOutOfWindow: outOfWindowRejected, wordsEndClamped: outOfWindowClamped, outOfWindowSamples } = result
    this.#drops.carry({ outOfWindowRejected, outOfWindowClamped, outOfWindowSamples })
    const words = this.#loudness.keepSpoken(shift(result.words, spoken.start))
    this.#pin.note({ words, language: result.language })
    return {
      words: shift(words, -window.start),
      segmentEndTimes: result.segmentEndTimes.map((time) => time + spoken.start - window.start),
    }
  }

  #notePace(arrivedSec: Seconds): void {
    if (this.#isStopping || !this.needs.pace.noteDecode(arrivedSec)) return
    const data = { sessionId: this.context.sessionId, reason: 'behind', arrivedSec }
    addBreadcrumb({ category: 'live_whisper', level: 'info', message: 'live_preview_stepped_aside', data })
    this.context.onPace({ steppedAside: true, reason: 'behind' })
  }

  /** Leaves a marker for the window and for `skippedSec` of the waiting sound, and starts afresh after them. */
  #giveUpWindow(skippedSec: Seconds = 0): void {
    this.#loudness.skip(this.#waiting.take(skippedSec))
    this.#turns.emitMarker({ start: this.#agreement.bufferTimeOffset, end: this.#waiting.takenSec })
    this.#drops.carry(this.#agreement.getDropStats())
    this.#agreement = this.#createProcessor(this.#waiting.takenSec)
    this.#heardUntilSec = this.#waiting.takenSec
    this.#failures = 0
  }

  #createProcessor(startTimeOffsetSec: Seconds): LocalAgreementProcessor {
    return new LocalAgreementProcessor((pcm, prompt) => this.#decode(pcm, prompt), { startTimeOffsetSec })
  }

  /** A cancelled decode commits and trims nothing, so the next one covers the same audio. */
  async #stopLoop(): Promise<void> {
    this.#isStopping = true
    this.#decoder.cancel()
    await this.#loop
  }

  /** Leaves no more than the final decode takes. When a decode fails, the marker covers the rest. */
  async #catchUp(): Promise<void> {
    try {
      while (this.#waiting.waitingSec > MAX_STEP_SEC) await this.#step()
    } catch {
      this.#decoder.abandon()
    }
  }

  async #awaitOrAbandon(work: Promise<unknown>, limit: Milliseconds): Promise<void> {
    if (!(await settlesWithin(work, limit))) this.#decoder.abandon()
    await work
  }
}

function shift(words: WhisperWord[], by: Seconds): WhisperWord[] {
  return words.map(({ text, start, end }) => ({ text, start: start + by, end: end + by }))
}

/** Settles on a language once two windows in a row were heard in it. Detecting it for each window is slower, and wavers. */
class LanguagePin {
  #candidate: string | undefined

  constructor(public language: string | undefined) {}

  note({ words, language }: Pick<WordDecodeResult, 'words' | 'language'>): void {
    if (this.language || words.length < MIN_WORDS_TO_COUNT || language === 'auto') return
    if (language === this.#candidate) {
      this.language = language
      log.info(`pinned the language ${language}`)
    }
    this.#candidate = language
  }
}
