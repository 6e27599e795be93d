import { createLogger } from '@node/log'
import type { Seconds } from '@shared/time/durations'
import { dropRunawayRepeats } from '../repetition'
import { AudioWindow } from './audio-window'
import { skipCommittedTail, splitJoinedClauses } from './committed-tail'
import { addDropStats, type DropStats } from './drop-stats'
import { HypothesisBuffer } from './hypothesis-buffer'
import type { AgreementWord } from './seams'
import { chooseTrimPoint, type DecodedWindow } from './trim-point'

const log = createLogger('LocalAgreement')

const PROMPT_CHAR_CAP = 200
/** Room for a word that had only just begun. */
const EMPTY_DECODE_KEEP_SEC: Seconds = 2
/** From a word's end to the end of the decoded window. */
export const MAX_UNCOMMITTED_LAG_SEC: Seconds = 8

/** Times are seconds from the start of the window. */
export interface DecodeOutput {
  words: AgreementWord[]
  segmentEndTimes: Seconds[]
}

/** Gets the whole window as 16 kHz mono samples. It starts at the processor's `bufferTimeOffset`. */
type DecodeFn = (pcm: Int16Array, prompt: string) => Promise<DecodeOutput>

interface AgreementOptions {
  /** The session time of the first sample, for a processor that starts part-way. */
  startTimeOffsetSec?: Seconds
}

/**
 * Decodes a rolling window of a session's audio and returns the words that have become final, in session time. Run one
 * `processIter` or `finish` at a time; `appendAudio` may be called meanwhile.
 */
export class LocalAgreementProcessor {
  readonly hyp: HypothesisBuffer
  runawayDroppedTotal = 0
  heardNothingTrimmedSec: Seconds = 0
  readonly #window: AudioWindow
  readonly #committed: AgreementWord[] = []
  #ageForceCommitted = 0
  /** Where the previous decode's window ended, if it added no word. */
  #heardNothingUntil: Seconds | null = null

  constructor(
    private readonly decode: DecodeFn,
    { startTimeOffsetSec = 0 }: AgreementOptions = {},
  ) {
    this.hyp = new HypothesisBuffer()
    this.#window = new AudioWindow(Number.isFinite(startTimeOffsetSec) ? Math.max(0, startTimeOffsetSec) : 0)
  }

  /** The samples of the window. */
  get audioBuffer(): Int16Array {
    return this.#window.samples
  }

  /** The session time of the window's first sample. */
  get bufferTimeOffset(): Seconds {
    return this.#window.start
  }

  get frozenFrontierSec(): Seconds {
    return this.hyp.lastCommittedTime
  }

  appendAudio(samples: Int16Array): void {
    this.#window.append(samples)
  }

  /** When the decode throws, so does this, and nothing has changed. */
  async processIter(): Promise<{ committed: AgreementWord[]; tentative: AgreementWord[] }> {
    const decoded = await this.#decodeWindow()
    const agreed = this.hyp.flush()
    const overdue = this.hyp.commitTailUpTo(decoded.end - MAX_UNCOMMITTED_LAG_SEC)
    this.#ageForceCommitted += overdue.length
    const committed = this.#keep([...agreed, ...overdue])

    // A loop that the guard withholds is no speech, and must not hold the window open.
    const heardNothing = committed.length + this.hyp.buffer.length === 0
    if (heardNothing && this.#heardNothingUntil !== null) this.trimHeardNothing(this.#heardNothingUntil)
    this.#heardNothingUntil = heardNothing ? decoded.end : null
    const trimPoint = chooseTrimPoint({ ...decoded, start: this.bufferTimeOffset }, this.hyp)
    if (trimPoint !== null) this.#trim(trimPoint)
    return { committed, tentative: [...this.hyp.buffer] }
  }

  /** Decodes what is left and commits all of it. When that decode throws, the tail of the one before is committed. */
  async finish(): Promise<{ committed: AgreementWord[]; finalDecodeError?: unknown }> {
    try {
      if (this.audioBuffer.length > 0) await this.#decodeWindow()
      return { committed: this.#keep([...this.hyp.flush(), ...this.hyp.commitTailUnconditionally()]) }
    } catch (finalDecodeError) {
      return { committed: this.#keep(this.hyp.commitTailUnconditionally()), finalDecodeError }
    }
  }

  getCommitted(): readonly AgreementWord[] {
    return this.#committed
  }

  getDropStats(): DropStats {
    return addDropStats(this.hyp.getDropStats(), {
      runawayDropped: this.runawayDroppedTotal,
      ageForceCommitted: this.#ageForceCommitted,
    })
  }

  /** The latest committed words whose audio has left the window. */
  buildPrompt(): string {
    const texts: string[] = []
    let length = 0
    for (let index = this.#committed.length - 1; index >= 0; index--) {
      const word = this.#committed[index]
      if (!word || word.end > this.bufferTimeOffset) continue
      length += word.text.length + 1
      if (length > PROMPT_CHAR_CAP) break
      texts.unshift(word.text)
    }
    return texts.join(' ')
  }

  /** The only trim that cuts audio without committed words: two decodes heard nothing up to `decodedEndAbs`. */
  trimHeardNothing(decodedEndAbs: Seconds): void {
    this.heardNothingTrimmedSec += this.#trim(decodedEndAbs - EMPTY_DECODE_KEEP_SEC)
  }

  async #decodeWindow(): Promise<DecodedWindow> {
    const { start, end, samples } = this.#window
    const { words, segmentEndTimes } = await this.decode(samples, this.buildPrompt())
    const timed = words.map((word) => ({ text: word.text, start: start + word.start, end: start + word.end }))
    const heard = splitJoinedClauses(this.hyp.committedInBuffer, timed)
    const pastSeam = skipCommittedTail(this.hyp.committedInBuffer, heard)
    this.hyp.insert(pastSeam ?? heard, 0, end, { isPastSeam: pastSeam !== null })
    return { start, end, words: heard, segmentEnds: segmentEndTimes.map((time) => start + time) }
  }

  #keep(words: AgreementWord[]): AgreementWord[] {
    const { kept, dropped } = dropRunawayRepeats(this.#committed, words)
    this.#committed.push(...kept)
    if (dropped.length > 0) {
      this.runawayDroppedTotal += dropped.length
      log.warn(`runaway-repeat guard dropped ${dropped.length} word(s) (session total ${this.runawayDroppedTotal})`)
    }
    return kept
  }

  #trim(time: Seconds): Seconds {
    const cutSec = this.#window.cutBefore(time)
    if (cutSec > 0) this.hyp.popCommitted(this.bufferTimeOffset)
    return cutSec
  }
}
