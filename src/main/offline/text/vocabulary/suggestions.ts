/** The spellings that a transcript offers to its reader. These functions return changed copies and write no file. */
import type { SpellingSuggestionGroup } from '@bridge/namespaces/offline/spelling'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { SpellingTerm } from '@shared/text/spelling/terms'
import { findAll, type Occurrence, occurrenceId, replaceFound } from './occurrences'

const CONTEXT_CHARS = 40

export async function findSpellingSuggestions(
  staging: StagingTranscript,
  terms: SpellingTerm[],
): Promise<SpellingSuggestionGroup[]> {
  const groups = new Map<string, SpellingSuggestionGroup>()
  for (const found of await findUndismissed(staging, terms)) {
    const { key, original, segmentIndex, start, end } = found
    const { text = '', start: time = 0 } = staging.segments[segmentIndex] ?? {}
    // Up to 40 characters precede the match. A longer text is cut at `start - 40`, which may fall
    // inside a word, so everything up to the first space gives way to "…".
    const before =
      start > CONTEXT_CHARS ? text.slice(start - CONTEXT_CHARS, start).replace(/^\S* /, '…') : text.slice(0, start)
    const after =
      text.length > end + CONTEXT_CHARS ? text.slice(end, end + CONTEXT_CHARS).replace(/ \S*$/, '…') : text.slice(end)
    // The first occurrence names the group: "super base" stays its `from` when "Super Base"
    // follows under the same key.
    const group = groups.get(key) ?? { key, from: original, to: found.term, count: 0, occurrences: [] }
    // `push` returns the new length, so `count` can't drift from the list.
    group.count = group.occurrences.push({ id: occurrenceId(found), segmentIndex, time, before, original, after })
    groups.set(key, group)
  }
  return [...groups.values()].sort(mostFrequentFirst)
}

/** `key` picks a whole group, `ids` single occurrences. */
export async function acceptSpellingSuggestions(
  staging: StagingTranscript,
  terms: SpellingTerm[],
  { key, ids }: { key?: string; ids?: string[] },
): Promise<{ staging: StagingTranscript; replaced: number }> {
  // With `ids`, a `key` only narrows the choice further. With neither, nothing is picked.
  const isPicked = (found: Occurrence) =>
    ids ? ids.includes(occurrenceId(found)) && (!key || found.key === key) : found.key === key
  // The text is searched afresh, so an id from an earlier state picks nothing once its place has
  // changed. Dismissed groups are searched too.
  const chosen = (await findAll(staging.segments, terms)).filter(isPicked)
  if (chosen.length === 0) return { staging, replaced: 0 }
  return { staging: { ...staging, segments: replaceFound(staging.segments, chosen) }, replaced: chosen.length }
}

/**
 * The set keeps a key that is dismissed twice from being stored twice, and also takes a missing
 * list.
 */
export function dismissSpellingSuggestion(staging: StagingTranscript, key: string): StagingTranscript {
  return { ...staging, vocabularyDismissed: [...new Set(staging.vocabularyDismissed).add(key)] }
}

export async function findUndismissed(staging: StagingTranscript, terms: SpellingTerm[]): Promise<Occurrence[]> {
  const all = await findAll(staging.segments, terms)
  return all.filter(({ key }) => !staging.vocabularyDismissed?.includes(key))
}

/**
 * Equal counts fall back to the alphabet, which keeps the order steady.
 */
export function mostFrequentFirst(a: { count: number; to: string }, b: { count: number; to: string }): number {
  return b.count - a.count || a.to.localeCompare(b.to)
}
