/** The account's dictionary, and the copy by which this computer transcribes. */

import { fetchWithAuthRaw } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { logFailure } from '@renderer/lib/desktop'
import { withLock } from '@renderer/lib/locks'
import { setDesktopSetting } from '@renderer/lib/settings'
import type { AccountVocabulary, LearnedTermAnswer, VocabularyChange } from '@shared/cloud/vocabulary'
import { isRecord } from '@shared/json'
import { addTermPieces, cleanTerm, DEFAULT_VOCABULARY_LIMITS, termKey } from '@shared/text/vocabulary-terms'

export type DictionaryOutcome = 'added' | 'already' | 'full' | 'tooLong'

export async function fetchAccountVocabulary(): Promise<AccountVocabulary> {
  return parseAccountVocabulary(await requestVocabulary('GET'))
}

export async function saveAccountVocabulary(terms: string[]): Promise<AccountVocabulary> {
  return parseAccountVocabulary(await requestVocabulary('PUT', { terms }))
}

/** Changes the list as the account has it now: another computer may have added to it. */
export function addToAccountDictionary(term: string): Promise<DictionaryOutcome> {
  return withLock('vocabulary', async () => {
    const vocabulary = await fetchAccountVocabulary()
    const { terms, added } = addTermPieces(vocabulary.terms, [term], vocabulary)
    if (added === 0) return refusalOf(term, vocabulary)
    await keepLocalCopy((await saveAccountVocabulary(terms)).terms)
    return 'added'
  })
}

export async function refreshLocalDictionaryCopy(): Promise<void> {
  await keepLocalCopy((await fetchAccountVocabulary()).terms)
}

/** Takes back a term that the service learned from corrections. It is never learned again. */
export async function answerLearnedTerm(term: string, action: LearnedTermAnswer['action']): Promise<void> {
  const answer: LearnedTermAnswer = { term, action }
  const reply = await fetchWithAuthRaw(apiPath`/preferences/vocabulary/learned`, {
    method: 'POST',
    body: JSON.stringify(answer),
  })
  if (!reply.ok) throw new Error(`learned_term_http_${reply.status}`)
  const body: unknown = await reply.json().catch(() => null)
  if (!isRecord(body) || !Array.isArray(body.terms)) throw new Error('learned_term_bad_response')
  await keepLocalCopy(body.terms.filter((each) => typeof each === 'string'))
}

function refusalOf(term: string, { terms, maxTermChars }: AccountVocabulary): DictionaryOutcome {
  if (terms.some((known) => termKey(known) === termKey(term))) return 'already'
  return cleanTerm(term).length > maxTermChars ? 'tooLong' : 'full'
}

async function requestVocabulary(method: 'GET' | 'PUT', change?: VocabularyChange): Promise<unknown> {
  const reply = await fetchWithAuthRaw(apiPath`/preferences/vocabulary`, { method, body: JSON.stringify(change) })
  if (!reply.ok) throw new Error(`vocabulary_http_${reply.status}`)
  return reply.json().catch(() => null)
}

export function parseAccountVocabulary(body: unknown): AccountVocabulary {
  if (!isRecord(body) || !Array.isArray(body.terms) || !body.terms.every((term) => typeof term === 'string')) {
    throw new Error('vocabulary_bad_response')
  }
  const sources = isRecord(body.sources) ? Object.entries(body.sources) : []
  return {
    terms: body.terms,
    maxTerms: numberOr(body.maxTerms, DEFAULT_VOCABULARY_LIMITS.maxTerms),
    maxTermChars: numberOr(body.maxTermChars, DEFAULT_VOCABULARY_LIMITS.maxTermChars),
    sources: Object.fromEntries(
      sources.flatMap(([term, source]) => (typeof source === 'string' ? [[term.toLocaleLowerCase(), source]] : [])),
    ),
  }
}

function numberOr(value: unknown, otherwise: number): number {
  return typeof value === 'number' ? value : otherwise
}

/** Without the copy, only this computer's next transcription is worse. */
async function keepLocalCopy(terms: string[]): Promise<void> {
  await setDesktopSetting('custom_vocabulary', JSON.stringify(terms)).catch(logFailure('[vocabulary] local copy:'))
}
