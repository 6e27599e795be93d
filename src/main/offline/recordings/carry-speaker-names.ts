import { getLocalChaptersRow, readLocalChaptersForReader, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { friendlySpeakerLabel, speakerNameKey, UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { nameSpeakersInList, readSpeakerNames, type SpeakerNames } from '@shared/speakers/names'
import type { Seconds } from '@shared/time/durations'
import { overlapOf, sortedByStart } from '@shared/time/spans'

type SpokenLine = Pick<TranscriptSegment, 'start' | 'end' | 'speaker'>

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

/** A model's texts call the speakers by their letters, so they have to follow when the lines get others. */
export function relabelWriting(db: Db, stagingId: StagingId, before: SpokenLine[], after: SpokenLine[]): void {
  const moved = findMovedLetters(before, after)
  if (Object.keys(moved).length === 0) return
  relabelSummary(db, stagingId, moved)
  const chapters = getLocalChaptersRow(db, stagingId)
  if (!chapters) return
  const relabelled = nameSpeakersInList(readLocalChaptersForReader(db, stagingId), moved)
  restoreLocalChaptersRow(db, stagingId, { ...chapters, chapters_json: JSON.stringify(relabelled) })
}

export function relabelSummary(db: Db, stagingId: StagingId, moved: SpeakerNames): void {
  const summary = getLocalEnrichment(db, stagingId)
  if (!summary) return
  const [relabelled = summary] = nameSpeakersInList([summary], moved)
  const parsedActionItems = nameSpeakersInList(summary.parsedActionItems.filter(isRecord), moved)
  saveLocalEnrichment(db, { ...relabelled, parsedActionItems })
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
