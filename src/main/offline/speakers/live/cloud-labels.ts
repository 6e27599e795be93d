/** Which label of a cloud stream is which voice that is heard here. */
import type { CloudSpeakerTurn } from '@bridge/namespaces/offline/speakers'
import type { LiveSpeakerSpan } from '@shared/live-speakers/types'
import type { Milliseconds } from '@shared/time/durations'

export interface CloudLabelMap {
  /** From the cloud's label to the letter here. */
  byCloud: Record<string, string>
}

/** For how long each letter speaks in a turn. Null until the letters of its time are settled. */
type Shares = Map<string, Milliseconds> | null

export class CloudLabelMatcher {
  readonly #turns = new Map<number, { turn: CloudSpeakerTurn; shares: Shares }>()

  /** Returns whether the turn is new or has changed. */
  upsert(turn: CloudSpeakerTurn): boolean {
    const known = this.#turns.get(turn.turnOrder)?.turn
    const isSame = known?.startMs === turn.startMs && known.endMs === turn.endMs && known.speaker === turn.speaker
    if (!isSame) this.#turns.set(turn.turnOrder, { turn, shares: null })
    return !isSame
  }

  waiting(decidedMs: Milliseconds): boolean {
    return [...this.#turns.values()].some(({ turn, shares }) => !shares && turn.endMs <= decidedMs)
  }

  settle(timeline: LiveSpeakerSpan[], decidedMs: Milliseconds): boolean {
    let hasMeasured = false
    for (const entry of this.#turns.values()) {
      if (entry.shares || entry.turn.endMs > decidedMs) continue
      entry.shares = sharesOf(entry.turn, timeline)
      hasMeasured = true
    }
    return hasMeasured
  }

  /** A label that two voices share about equally is left out: a wrong name is worse than none. */
  map(aliases: Record<string, string>): CloudLabelMap {
    const totals = new Map<string, Map<string, Milliseconds>>()
    for (const { turn, shares } of this.#turns.values()) {
      const total = totals.get(turn.speaker) ?? new Map<string, Milliseconds>()
      totals.set(turn.speaker, total)
      for (const [own, ms] of shares ?? []) {
        const label = followAliases(own, aliases)
        total.set(label, (total.get(label) ?? 0) + ms)
      }
    }
    const byCloud = [...totals].flatMap(([cloudLabel, total]) => {
      const [best, second] = [...total].sort(([, a], [, b]) => b - a)
      return best && best[1] > MIN_LEAD * (second?.[1] ?? 0) ? [[cloudLabel, best[0]]] : []
    })
    return { byCloud: Object.fromEntries(byCloud) }
  }
}

const MIN_LEAD = 1.5
const MAX_ALIASES = 10

export function sameCloudLabelMap({ byCloud: a }: CloudLabelMap, { byCloud: b }: CloudLabelMap): boolean {
  return Object.keys(a).length === Object.keys(b).length && Object.entries(a).every(([label, own]) => b[label] === own)
}

/** Voices that turned out to be one have one letter. */
export function followAliases(label: string, aliases: Record<string, string>): string {
  for (let step = 0; step < MAX_ALIASES; step++) label = aliases[label] ?? label
  return label
}

function sharesOf({ startMs, endMs }: CloudSpeakerTurn, timeline: LiveSpeakerSpan[]): Map<string, Milliseconds> {
  const shares = new Map<string, Milliseconds>()
  for (const { label, startMs: from, endMs: until } of timeline) {
    const overlap = Math.min(endMs, until) - Math.max(startMs, from)
    if (label !== null && overlap > 0) shares.set(label, (shares.get(label) ?? 0) + overlap)
  }
  return shares
}
