/** Small models sometimes repeat the same few lines until the context is full. */

const MIN_REPEATS = 8
const MAX_PERIOD_LINES = 12
/** Of items that differ in their number alone. Ten questions may well have the answers "1. Yes", "2. Yes" and so on. */
const MIN_NUMBERED_REPEATS = 3 * MIN_REPEATS

export interface AnswerLoop {
  /** 0 for copies within one line. */
  periodLines: number
  repeats: number
  /** The answer up to and including the first copy of the block. */
  keptText: string
}

/** Watches one streamed answer. */
export class AnswerLoopDetector {
  readonly #lines: string[] = []
  #unfinishedLine = ''
  #loop: AnswerLoop | null = null

  /** Once it has found a loop, it keeps returning that one. */
  push(chunk: string): AnswerLoop | null {
    if (this.#loop) return this.#loop
    const completed = (this.#unfinishedLine + chunk).split('\n')
    this.#unfinishedLine = completed.pop() ?? ''
    this.#lines.push(...completed)
    if (completed.length > 0) this.#loop = findLoop(this.#lines)
    return this.#loop
  }
}

function findLoop(lines: string[]): AnswerLoop | null {
  return findCopies(lines, MIN_REPEATS, normalise) ?? findCopies(lines, MIN_NUMBERED_REPEATS, withoutNumber)
}

function findCopies(lines: string[], minRepeats: number, normalise: (line?: string) => string): AnswerLoop | null {
  for (let period = 1; period <= MAX_PERIOD_LINES && period * minRepeats <= lines.length; period++) {
    const block = lines.slice(-period).map((line) => normalise(line))
    if (block.every((line) => line === '')) continue

    const hasCopyAt = (start: number) =>
      start >= 0 && block.every((line, index) => line === normalise(lines[start + index]))
    let repeats = 1
    while (hasCopyAt(lines.length - (repeats + 1) * period)) repeats++
    if (repeats < minRepeats) continue

    const keptText = lines
      .slice(0, lines.length - (repeats - 1) * period)
      .join('\n')
      .trimEnd()
    return { periodLines: period, repeats, keptText }
  }
  return null
}

function normalise(line = ''): string {
  return line.trim().replace(/\s+/g, ' ').toLowerCase()
}

function withoutNumber(line?: string): string {
  return normalise(line).replace(/^\d+[.)]/, '')
}
