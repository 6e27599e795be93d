/*
 * Reads the user's own terms and the words of the term packs from two settings that hold JSON
 * arrays, tidies both lists by the same rules, and merges them into one.
 */
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { parseJson } from '@shared/json'
import { collapseSpaces } from '@shared/summary/answer-text'
import { combineSpellingTerms, type SpellingTerm } from '@shared/text/spelling/terms'

const CUSTOM_VOCABULARY_MAX_TERMS = 200
/**
 * Measured after the spaces are collapsed, and applied to pack words too.
 */
const CUSTOM_VOCABULARY_TERM_MAX_CHARS = 60
const PACK_MAX_TERMS = 5000

function parseCustomVocabulary(raw: string | null): string[] {
  return parseTermList(raw, CUSTOM_VOCABULARY_MAX_TERMS)
}

function readCustomVocabulary(db: Db): string[] {
  return parseCustomVocabulary(readSetting(db, 'custom_vocabulary'))
}

export function readSpellingTerms(db: Db): SpellingTerm[] {
  const packWords = parseTermList(readSetting(db, 'term_pack_vocabulary'), PACK_MAX_TERMS)
  return combineSpellingTerms(readCustomVocabulary(db), packWords)
}

function parseTermList(raw: string | null, max: number): string[] {
  const items = parseJson(raw ?? '')
  const terms = new Map<string, string>()
  for (const item of Array.isArray(items) ? items : []) {
    const term = typeof item === 'string' ? collapseSpaces(item) : ''
    const key = term.toLowerCase()
    // The first spelling wins: after "Quorvel", a later "quorvel" is dropped.
    if (term && term.length <= CUSTOM_VOCABULARY_TERM_MAX_CHARS && !terms.has(key)) terms.set(key, term)
  }
  // Cut last, so that blank, repeated or overlong items don't use up places.
  return [...terms.values()].slice(0, max)
}
