import type { Seconds } from '@shared/time/durations'
import { lengthOf, overlapOf, sortedByStart, type TimeSpan } from '@shared/time/spans'

const JOIN_GAP_SEC = 1
const MIN_TURN_SEC = 8

export interface SpeakerTurn extends TimeSpan {
  speaker: string
}

/** Joins a speaker's neighbouring turns and drops the short ones, unless all are short. */
export function smoothTurns(turns: SpeakerTurn[]): SpeakerTurn[] {
  const joined = joinTurns(validTurns(turns))
  const long = joined.filter((turn) => lengthOf(turn) >= MIN_TURN_SEC)
  // Joining only makes turns longer, so one round is enough.
  return long.length > 0 ? joinTurns(long) : joined
}

export function speakerChangePoints(turns: SpeakerTurn[]): Seconds[] {
  return validTurns(turns).flatMap((turn, index, all) => {
    const before = all[index - 1]
    if (!before || before.speaker === turn.speaker) return []
    return turn.start >= before.end ? (before.end + turn.start) / 2 : turn.start
  })
}

/** Who speaks longest in the range. */
export function speakerFor(range: TimeSpan, turns: SpeakerTurn[]): string | null {
  return keyWithMostSeconds(turns.map((turn) => [turn.speaker, overlapOf(range, turn)]))
}

/** On a tie the key met first; null when no key has any time. */
export function keyWithMostSeconds(entries: [key: string | null | undefined, seconds: Seconds][]): string | null {
  const sums = new Map<string, number>()
  for (const [key, seconds] of entries) if (key && seconds > 0) sums.set(key, (sums.get(key) ?? 0) + seconds)
  return [...sums].sort((a, b) => b[1] - a[1])[0]?.[0] ?? null
}

function validTurns(turns: SpeakerTurn[]): SpeakerTurn[] {
  return sortedByStart(turns.filter((turn) => turn.end > turn.start))
}

function joinTurns(turns: SpeakerTurn[]): SpeakerTurn[] {
  const joined: SpeakerTurn[] = []
  for (const turn of turns) {
    const last = joined.at(-1)
    if (last?.speaker === turn.speaker && turn.start - last.end < JOIN_GAP_SEC) last.end = Math.max(last.end, turn.end)
    else joined.push({ ...turn })
  }
  return joined
}
