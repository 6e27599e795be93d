import { getLocalChaptersRow, readLocalChaptersForReader, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { speakerNameKey, UNKNOWN_SPEAKER } from '@shared/speakers/labels'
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

/** A model's texts call the speakers by their labels, so they have to follow when the lines get others. */
export function relabelWriting(db: Db, stagingId: StagingId, before: SpokenLine[], after: SpokenLine[]): void {
  relabelSummary(db, stagingId, before, after)
  const chapters = getLocalChaptersRow(db, stagingId)
  if (!chapters) return
  const relabelled = nameSpeakersInList(readLocalChaptersForReader(db, stagingId), findMovedLabels(before, after))
  restoreLocalChaptersRow(db, stagingId, { ...chapters, chapters_json: JSON.stringify(relabelled) })
}

export function relabelSummary(db: Db, stagingId: StagingId, before: SpokenLine[], after: SpokenLine[]): void {
  const moved = findMovedLabels(before, after)
  const summary = getLocalEnrichment(db, stagingId)
  if (!summary || Object.keys(moved).length === 0) return
  const [relabelled = summary] = nameSpeakersInList([summary], moved)
  const parsedActionItems = nameSpeakersInList(summary.parsedActionItems.filter(isRecord), moved)
  saveLocalEnrichment(db, { ...relabelled, parsedActionItems })
}

/** By the old label of each voice, its new one where that differs. */
function findMovedLabels(before: SpokenLine[], after: SpokenLine[]): SpeakerNames {
  const labels = before.map(({ speaker }) => speakerNameKey(speaker))
  const carried = Object.entries(carrySpeakerNames(before, Object.fromEntries(labels.map((key) => [key, key])), after))
  return Object.fromEntries(carried.flatMap(([to, from]) => (to === from ? [] : [[from, `Speaker ${to}`]])))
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
