/**
 * The threads of llama.cpp spin while they wait for the slowest one, many times for each token. So a single thread more
 * than there are free cores makes a model twenty times slower. Their number may change with every token.
 */
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { Llama } from 'node-llama-cpp'

const FREE_CORES_INTERVAL_MS = 300
/** Of a core. Something small always runs. */
const TOLERANCE = 0.1

const LOOK_MS = 200
const LONGEST_PAUSE_MS = 8 * SECOND
/** A smaller difference in speed is chance. */
const CLEAR_DIFFERENCE = 0.1

/** Gives a model as many threads as there are free cores, and while it writes, as many of them as are of use. */
export class ModelThreads {
  #freeCores = 1
  #isWriting = false
  readonly #writing = new WritingThreads()

  /** Create it when the context exists, which would otherwise never get more threads than there were at that moment. */
  constructor(
    private readonly llama: Llama,
    most: number,
    countFreeCores: () => number,
  ) {
    const look = () => {
      this.#freeCores = Math.min(most, Math.max(1, Math.floor(countFreeCores() + TOLERANCE)))
      this.#apply()
    }
    look()
    const timer = setInterval(look, FREE_CORES_INTERVAL_MS)
    llama.onDispose.createListener(() => clearInterval(timer))
  }

  noteTokens(count: number): void {
    if (this.#isWriting) this.#writing.note(count, this.#freeCores)
    else this.#writing.begin()
    this.#isWriting = true
    this.#apply()
  }

  endAnswer(): void {
    this.#isWriting = false
    this.#apply()
  }

  #apply(): void {
    this.llama.maxThreads = this.#isWriting ? Math.min(this.#freeCores, this.#writing.count) : this.#freeCores
  }
}

/**
 * Tries out how many threads write fastest. Our own window, which shows the text as it comes, is enough to make all cores
 * slower than one.
 */
export class WritingThreads {
  /** What is being tried, else the best. */
  count = 1
  #best = { count: 1, speed: 0 }
  #step: 'more' | 'fewer' = 'more'
  #tokens = 0
  #since = 0
  #nextTrialAt = 0
  #pauseMs: Milliseconds = SECOND

  constructor(private readonly now: () => Milliseconds = () => performance.now()) {}

  /** Call it at the first token of an answer. What the last answer has found out still counts. */
  begin(): void {
    this.#tokens = 0
    this.#since = this.now()
  }

  note(tokens: number, limit: number): void {
    this.#tokens += tokens
    const elapsed = this.now() - this.#since
    if (this.count > limit) {
      this.count = limit
      this.#best = { count: limit, speed: 0 }
    } else if (elapsed < LOOK_MS) return
    else this.#judge(this.#tokens / elapsed, limit)
    this.begin()
  }

  #judge(speed: number, limit: number): void {
    const best = this.#best
    const isTrial = this.count !== best.count
    // With fewer threads it is enough to be as fast.
    const needed = best.speed * (this.#step === 'more' ? 1 + CLEAR_DIFFERENCE : 1 - CLEAR_DIFFERENCE)
    if (isTrial && speed < needed) {
      this.count = best.count
      this.#turnAround()
      this.#nextTrialAt = this.now() + this.#pauseMs
      this.#pauseMs = Math.min(LONGEST_PAUSE_MS, 2 * this.#pauseMs)
      return
    }
    // Then other programs have begun to work.
    const isSlowed = !isTrial && speed < best.speed / 2
    if (isSlowed) this.#step = 'fewer'
    if (isTrial || isSlowed) this.#pauseMs = SECOND
    this.#best = { count: this.count, speed }
    if (isTrial || isSlowed || this.now() >= this.#nextTrialAt) this.#tryNext(limit)
  }

  #tryNext(limit: number): void {
    const wanted = this.#step === 'more' ? Math.ceil(this.count * 1.5) : Math.floor(this.count / 1.5)
    const next = Math.max(1, Math.min(limit, wanted))
    if (next === this.count) this.#turnAround()
    this.count = next
  }

  #turnAround(): void {
    this.#step = this.#step === 'more' ? 'fewer' : 'more'
  }
}
