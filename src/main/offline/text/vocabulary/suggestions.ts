/** The spellings that a transcript offers to its reader. These functions return changed copies and write no file. */
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'
import { findAll, type Occurrence, occurrenceId, replaceFound } from './occurrences'
import type { SpellingTerm } from './terms'

export const CONTEXT_CHARS = 40

export interface SpellingSuggestionGroup {
  key: string
  from: string
  to: string
  count: number
  occurrences: { id: string; segmentIndex: number; time: Seconds; before: string; original: string; after: string }[]
}

export function findSpellingSuggestions(staging: StagingTranscript, terms: SpellingTerm[]): SpellingSuggestionGroup[] {
  const groups = new Map<string, SpellingSuggestionGroup>()
  for (const found of findUndismissed(staging, terms)) {
    const { key, original, segmentIndex, start, end } = found
    const { text = '', start: time = 0 } = staging.segments[segmentIndex] ?? {}
    const before = text.slice(Math.max(0, start - CONTEXT_CHARS), start)
    const after = text.slice(end, end + CONTEXT_CHARS)
    const group = groups.get(key) ?? { key, from: original, to: found.term, count: 0, occurrences: [] }
    group.count = group.occurrences.push({ id: occurrenceId(found), segmentIndex, time, before, original, after })
    groups.set(key, group)
  }
  return [...groups.values()].sort(mostFrequentFirst)
}

/** `key` picks a whole group, `ids` single occurrences. */
export function acceptSpellingSuggestions(
  staging: StagingTranscript,
  terms: SpellingTerm[],
  { key, ids }: { key?: string; ids?: string[] },
): { staging: StagingTranscript; replaced: number } {
  const isPicked = (found: Occurrence) =>
    ids ? ids.includes(occurrenceId(found)) && (!key || found.key === key) : found.key === key
  const chosen = findAll(staging.segments, terms).filter(isPicked)
  if (chosen.length === 0) return { staging, replaced: 0 }
  return { staging: { ...staging, segments: replaceFound(staging.segments, chosen) }, replaced: chosen.length }
}

export function dismissSpellingSuggestion(staging: StagingTranscript, key: string): StagingTranscript {
  return { ...staging, vocabularyDismissed: [...new Set(staging.vocabularyDismissed).add(key)] }
}

export function findUndismissed(staging: StagingTranscript, terms: SpellingTerm[]): Occurrence[] {
  return findAll(staging.segments, terms).filter(({ key }) => !staging.vocabularyDismissed?.includes(key))
}

export function mostFrequentFirst(a: { count: number; to: string }, b: { count: number; to: string }): number {
  return b.count - a.count || a.to.localeCompare(b.to)
}
