import type { Store } from '@cloud/store/store'
import { type AccountVocabulary, LEARNED } from '@shared/cloud/vocabulary'
import { addTermPieces, DEFAULT_VOCABULARY_LIMITS, termKey } from '@shared/text/vocabulary-terms'

interface Row {
  term: string
  term_key: string
  source: string | null
}

export function getVocabulary(store: Store, userId: string): AccountVocabulary {
  const rows = listRows(store, userId)
  const sources = rows.flatMap(({ term_key, source }) => (source ? [[term_key, source]] : []))
  return { terms: rows.map(({ term }) => term), sources: Object.fromEntries(sources), ...DEFAULT_VOCABULARY_LIMITS }
}

/** Terms that stay in the list keep their source. */
export function setVocabulary(store: Store, userId: string, terms: string[]): AccountVocabulary {
  return store.transaction(() => {
    const sources = new Map(listRows(store, userId).map(({ term_key, source }) => [term_key, source]))
    store.run('DELETE FROM vocabulary_terms WHERE user_id = ?', userId)
    for (const term of addTermPieces([], terms, DEFAULT_VOCABULARY_LIMITS).terms) {
      insertTerm(store, userId, term, sources.get(termKey(term)) ?? null)
    }
    return getVocabulary(store, userId)
  })
}

/** False when the term is there already or does not fit. */
export function addTerm(store: Store, userId: string, term: string, source: typeof LEARNED | null): boolean {
  const { added, terms } = addTermPieces(getVocabulary(store, userId).terms, [term], DEFAULT_VOCABULARY_LIMITS)
  if (added > 0) insertTerm(store, userId, terms.at(-1) ?? '', source)
  return added > 0
}

/** A term that the dictionary does not have, and that the person never took back. */
export function isNewTerm(store: Store, userId: string, term: string): boolean {
  const sql = `SELECT term_key FROM vocabulary_terms WHERE user_id = :userId AND term_key = :key
               UNION SELECT term_key FROM vocabulary_refused WHERE user_id = :userId AND term_key = :key`
  return termKey(term) !== '' && !store.get(sql, { userId, key: termKey(term) })
}

/** Removes a learned term, which is never learned again. One that the person added stays. */
export function takeBackLearned(store: Store, userId: string, term: string): void {
  store.transaction(() => {
    const sql = 'DELETE FROM vocabulary_terms WHERE user_id = ? AND term_key = ? AND source = ?'
    store.run(sql, userId, termKey(term), LEARNED)
    store.run('INSERT OR IGNORE INTO vocabulary_refused (user_id, term_key) VALUES (?, ?)', userId, termKey(term))
  })
}

function listRows(store: Store, userId: string): Row[] {
  return store.all('SELECT term, term_key, source FROM vocabulary_terms WHERE user_id = ? ORDER BY position', userId)
}

function insertTerm(store: Store, userId: string, term: string, source: string | null): void {
  const sql = 'INSERT INTO vocabulary_terms (user_id, term_key, term, source) VALUES (?, ?, ?, ?)'
  store.run(sql, userId, termKey(term), term, source)
}
