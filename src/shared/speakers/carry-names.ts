import type { Seconds } from '../time/durations'
import { overlapOf, sortedByStart, type TimeSpan, totalLength } from '../time/spans'
import { friendlySpeakerLabel, sameSpeakerLabel, speakerNameKey, UNKNOWN_SPEAKER } from './labels'
import { readSpeakerNames, type SpeakerNames, speakerNameFor } from './names'

interface SpokenLine extends TimeSpan {
  speaker?: string
}

/**
 * Moves each name to the label that a later diarization gave most of that speaker's time. Of two names for one label,
 * the longer overlap wins. The result is keyed by the new labels as they stand in `later`.
 */
export function carryLiveSpeakerNames(
  live: SpokenLine[],
  later: SpokenLine[],
  names: SpeakerNames,
): Record<string, string> {
  const claims = new Map<string, { name: string; overlap: number }>()
  for (const [liveLabel, name] of Object.entries(names)) {
    const spoken = live.filter(({ speaker }) => sameSpeakerLabel(speaker, liveLabel))
    const [best] = [...overlapByLabel(spoken, later)].sort(([, a], [, b]) => b - a)
    if (!best || !name.trim()) continue
    const [label, overlap] = best
    const isEnough = overlap >= totalLength(spoken) / 2 && overlap > (claims.get(label)?.overlap ?? 0)
    if (isEnough) claims.set(label, { name: name.trim(), overlap })
  }
  return Object.fromEntries([...claims].map(([label, { name }]) => [label, name]))
}

function overlapByLabel(spoken: TimeSpan[], later: SpokenLine[]): Map<string, number> {
  const seconds = new Map<string, number>()
  for (const line of later) {
    if (!line.speaker || line.speaker === UNKNOWN_SPEAKER) continue
    const overlap = spoken.reduce((sum, span) => sum + overlapOf(span, line), 0)
    seconds.set(line.speaker, (seconds.get(line.speaker) ?? 0) + overlap)
  }
  return seconds
}

/**
 * Gives each name to the label that its voice has now: the one that speaks most of the time in which the old label spoke.
 * A name whose voice is not heard at any of those times stays with its label, if the new lines have that.
 */
export function carrySpeakerNames(before: SpokenLine[], names: SpeakerNames, after: SpokenLine[]): SpeakerNames {
  const old = readSpeakerNames(names)
  const carried: SpeakerNames = {}
  const placed = new Set<string>()
  const place = (from: string, to: string) => {
    const name = old[from]
    if (!name || placed.has(from) || carried[to]) return
    carried[to] = name
    placed.add(from)
  }
  for (const { from, to } of pairsByOverlap(
    before.filter(({ speaker }) => old[speakerNameKey(speaker)]),
    after,
  )) {
    place(from, to)
  }
  const present = new Set(after.map(({ speaker }) => speakerNameKey(speaker)))
  for (const key of Object.keys(old)) if (present.has(key)) place(key, key)
  return carried
}

/**
 * What to call each voice now, by its old letter, where that differs. One that was joined with another gets a letter that
 * nobody has: so no text names the wrong person, and the way back leads to the old letters.
 */
export function findMovedLetters(before: SpokenLine[], after: SpokenLine[]): SpeakerNames {
  const old = lettersOf(before)
  const letters = [...new Set([...old, ...lettersOf(after)])].sort()
  const carried = carrySpeakerNames(before, Object.fromEntries(old.map((letter) => [letter, letter])), after)
  const moved = Object.fromEntries(Object.entries(carried).map(([to, from]) => [from, to]))
  const joined = letters.filter((letter) => carried[letter] && !moved[letter])
  const left = letters.filter((letter) => moved[letter] && !carried[letter])
  const unused = Array.from({ length: letters.length + joined.length }, (_, index) =>
    speakerNameKey(friendlySpeakerLabel(index)),
  ).filter((letter) => !letters.includes(letter))
  for (const [index, letter] of joined.entries()) {
    const between = unused[index] ?? letter
    Object.assign(moved, { [letter]: between, [between]: left[index] })
  }
  return Object.fromEntries(
    Object.entries(moved).flatMap(([from, to]) => (from === to ? [] : [[from, `Speaker ${to}`]])),
  )
}

/** For what is kept of single voices, such as the names that they were recognised by. */
export function carryLabels<Entry extends { label: string }>(
  before: SpokenLine[],
  entries: readonly Entry[],
  after: SpokenLine[],
): Entry[] {
  const moved = findMovedLetters(before, after)
  return entries.map((entry) => ({ ...entry, label: speakerNameFor(moved, entry.label) ?? entry.label }))
}

function lettersOf(lines: SpokenLine[]): string[] {
  return lines.map(({ speaker }) => speakerNameKey(speaker)).filter((key) => /^[A-Z]{1,2}$/.test(key))
}

/** The longest overlap first. */
function pairsByOverlap(before: SpokenLine[], after: SpokenLine[]): { from: string; to: string; overlap: Seconds }[] {
  const pairs = new Map<string, { from: string; to: string; overlap: Seconds }>()
  const labelled = sortedByStart(after.filter(({ speaker }) => speakerNameKey(speaker) && speaker !== UNKNOWN_SPEAKER))
  let first = 0
  for (const line of sortedByStart(before)) {
    while ((labelled[first]?.end ?? Infinity) <= line.start) first++
    for (let index = first; (labelled[index]?.start ?? Infinity) < line.end; index++) {
      const other = labelled[index] ?? line
      const [from, to] = [speakerNameKey(line.speaker), speakerNameKey(other.speaker)]
      const overlap = overlapOf(line, other)
      if (overlap === 0) continue
      const key = JSON.stringify([from, to])
      pairs.set(key, { from, to, overlap: overlap + (pairs.get(key)?.overlap ?? 0) })
    }
  }
  const byText = (a: string, b: string) => (a < b ? -1 : Number(a > b))
  return [...pairs.values()].sort((a, b) => b.overlap - a.overlap || byText(a.from, b.from) || byText(a.to, b.to))
}
