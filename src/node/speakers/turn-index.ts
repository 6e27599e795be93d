import { firstIndex } from '@shared/binary-search'
import type { Seconds } from '@shared/time/durations'
import { byStart, clipSpans, middleOf, type TimeSpan } from '@shared/time/spans'

/** Finds turns by time. Hours of talk have thousands of turns and lines: too many to compare each with each. */
export class TurnIndex<Turn extends TimeSpan> {
  readonly #byStart: Turn[]
  readonly #byMiddle: Turn[]
  /** For each of `#byStart`, the latest end up to it. Turns overlap, so their own ends are not in order. */
  readonly #latestEnds: Seconds[]

  constructor(turns: readonly Turn[]) {
    this.#byStart = turns.toSorted(byStart)
    this.#byMiddle = turns.toSorted((a, b) => middleOf(a) - middleOf(b))
    let latest = -Infinity
    this.#latestEnds = this.#byStart.map(({ end }) => (latest = Math.max(latest, end)))
  }

  /** The turns that overlap `range`, cut to it, in order. */
  within(range: TimeSpan): Turn[] {
    const from = firstIndex(this.#latestEnds, (end) => end > range.start)
    const to = firstIndex(this.#byStart, ({ start }) => start >= range.end)
    return clipSpans(this.#byStart.slice(from, to), range)
  }

  /** The turn whose middle is nearest to `time`; of two, the earlier. */
  nearest(time: Seconds): Turn | undefined {
    const index = firstIndex(this.#byMiddle, (turn) => middleOf(turn) >= time)
    const [before, after] = [this.#byMiddle[index - 1], this.#byMiddle[index]]
    if (!before || !after) return before ?? after
    return time - middleOf(before) <= middleOf(after) - time ? before : after
  }
}
