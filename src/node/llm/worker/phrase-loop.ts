import type { AnswerLoop } from './answer-loop'

/** A chorus or a row of empty cells is shorter. */
const MIN_COPIES = 8
const MIN_LENGTH = 500
/** Of copies without a letter or digit, such as the line under the head of a table. */
const MIN_LENGTH_OF_SIGNS = 2000
const MAX_PHRASE_LENGTH = 400
const WATCHED_LENGTH = MIN_COPIES * MAX_PHRASE_LENGTH

/** Finds an answer that repeats itself within one line ("One-liner: One-liner: …"), which is a single line for `AnswerLoopDetector`. */
export class PhraseLoopDetector {
  #text: string[] = []
  /** The end of the unfinished line. */
  #tail = ''

  push(chunk: string): AnswerLoop | null {
    this.#text.push(chunk)
    this.#tail = (this.#tail + chunk).replace(/^.*\n/s, '').slice(-WATCHED_LENGTH)
    for (let length = 1; length <= MAX_PHRASE_LENGTH; length++) {
      const copied = this.#findCopies(length)
      if (copied.length < Math.max(MIN_LENGTH, MIN_COPIES * length)) continue
      if (copied.length < MIN_LENGTH_OF_SIGNS && !/[\p{L}\p{N}]/u.test(copied)) return null
      const keptText = this.#text
        .join('')
        .slice(0, length - copied.length)
        .trimEnd()
      return { periodLines: 0, repeats: Math.floor(copied.length / length), keptText }
    }
    return null
  }

  /** The end of the tail that is made of copies of its last `length` characters. */
  #findCopies(length: number): string {
    let start = Math.max(0, this.#tail.length - length)
    while (start > 0 && this.#tail[start - 1] === this.#tail[start - 1 + length]) start--
    return this.#tail.slice(start)
  }
}
