/** The account's dictionary, and the copy by which this computer transcribes. */

import { useAuthStore } from '@renderer/lib/account/auth-store'
import { type CloudRequestInit, fetchWithAuthRaw, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { logFailure } from '@renderer/lib/desktop'
import { withLock } from '@renderer/lib/locks'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import { readDesktopSettings, setDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'
import {
  type AccountVocabulary,
  LEARNED,
  type LearnedTermAnswer,
  type VocabularyChange,
} from '@shared/cloud/vocabulary'
import { isRecord, numberOr, parseJson, textsOf } from '@shared/json'
import { addTermPieces, cleanTerm, DEFAULT_VOCABULARY_LIMITS, termKey } from '@shared/text/vocabulary-terms'
import { MINUTE } from '@shared/time/durations'
import { queryOptions, useQuery } from '@tanstack/react-query'
import { getSignedInUserId, termPacksQueryKey } from './term-packs'

type DictionaryOutcome = 'added' | 'already' | 'full' | 'tooLong'

const accountVocabularyQueryKey = (userId: string | null | undefined) => ['account-vocabulary', userId]

/** Every read also brings this computer's copy up to date: another computer may have changed the words meanwhile. */
export const accountVocabularyQuery = (userId: string | null | undefined) =>
  queryOptions({
    queryKey: accountVocabularyQueryKey(userId),
    queryFn: syncAccountVocabulary,
    enabled: Boolean(userId),
    refetchOnWindowFocus: true,
  })

export function useAccountVocabulary() {
  return useQuery(accountVocabularyQuery(useAuthStore(({ user }) => user?.id)))
}

async function fetchAccountVocabulary(): Promise<AccountVocabulary> {
  return parseAccountVocabulary(await requestVocabulary({}))
}

async function saveAccountVocabulary(terms: string[]): Promise<AccountVocabulary> {
  return parseAccountVocabulary(
    await requestVocabulary({ method: 'PUT', body: JSON.stringify({ terms } satisfies VocabularyChange) }),
  )
}

/** Reads the account's list. The first time on a computer, the terms that only that computer has are added to it. */
export function syncAccountVocabulary(): Promise<AccountVocabulary> {
  return withLock('vocabulary', async () => {
    const vocabulary = await fetchAccountVocabulary()
    const settings = await readDesktopSettings().catch(logFailure('[vocabulary] settings unreadable:'))
    if (!settings) return vocabulary
    const isMerged = settings.custom_vocabulary_account_synced === '1'
    const known = isMerged ? vocabulary : await addOlderList(vocabulary, parseTerms(settings.custom_vocabulary))
    await keepLocalCopy(known.terms)
    return known
  })
}

/** What the account has no room for is kept in a setting of its own: the copy here is about to be replaced. */
async function addOlderList(vocabulary: AccountVocabulary, older: string[]): Promise<AccountVocabulary> {
  const userId = getSignedInUserId()
  const { terms, added } = addTermPieces(vocabulary.terms, older, vocabulary)
  const known = added > 0 ? await saveAccountVocabulary(terms) : vocabulary
  const leftover = withoutTerms(older, known.terms)
  if (leftover.length > 0) await keepLeftover(leftover, userId)
  await setDesktopSetting('custom_vocabulary_account_synced', '1')
  return known
}

/**
 * Changes the list as the account has it now: another computer may have added to it. `change` returns the new list, or
 * the same one when there is nothing to save.
 */
export function changeAccountVocabulary(
  change: (vocabulary: AccountVocabulary) => string[],
): Promise<AccountVocabulary> {
  return withLock('vocabulary', async () => {
    const userId = getSignedInUserId()
    const before = await fetchAccountVocabulary()
    const terms = change(before)
    const vocabulary = terms === before.terms ? before : await saveAccountVocabulary(terms)
    await keepLocalCopy(vocabulary.terms)
    queryClient.setQueryData(accountVocabularyQueryKey(userId), vocabulary)
    if (vocabulary !== before) void queryClient.invalidateQueries({ queryKey: termPacksQueryKey(userId) })
    return vocabulary
  })
}

export async function addToAccountDictionary(term: string): Promise<DictionaryOutcome> {
  let outcome: DictionaryOutcome = 'added'
  await changeAccountVocabulary((vocabulary) => {
    const { terms, added } = addTermPieces(vocabulary.terms, [term], vocabulary)
    if (added > 0) return terms
    outcome = refusalOf(term, vocabulary)
    return vocabulary.terms
  })
  return outcome
}

/** For several terms at once: what does not fit or is there already is only counted. */
export async function addListToAccountDictionary(pieces: string[]): Promise<{ added: number; skipped: number }> {
  const outcome = { added: 0, skipped: 0 }
  await changeAccountVocabulary((vocabulary) => {
    const { terms, ...counts } = addTermPieces(vocabulary.terms, pieces, vocabulary)
    Object.assign(outcome, counts)
    return counts.added > 0 ? terms : vocabulary.terms
  })
  return outcome
}

/** The term is gone from the screen at once, and back when that could not be saved. */
export async function removeFromAccountDictionary(term: string): Promise<void> {
  const queryKey = accountVocabularyQueryKey(getSignedInUserId())
  const read = () => queryClient.getQueryData<AccountVocabulary>(queryKey)?.terms ?? []
  await writeOptimistically({
    value: withoutTerms(read(), [term]),
    read,
    show: (terms) => queryClient.setQueryData<AccountVocabulary>(queryKey, (shown) => shown && { ...shown, terms }),
    save: () => changeAccountVocabulary(({ terms }) => withoutTerms(terms, [term])),
  })
}

/** The words that this computer had before it followed the account, and that the account had no room for. */
export function useLeftoverTerms(): string[] {
  const userId = useAuthStore(({ user }) => user?.id)
  return parseLeftover(useDesktopSetting('custom_vocabulary_leftover'), userId)
}

/** Tries again to add them. */
export async function addLeftoverTerms(): Promise<{ added: number; skipped: number }> {
  const userId = getSignedInUserId()
  const leftover = parseLeftover((await readDesktopSettings()).custom_vocabulary_leftover, userId)
  if (leftover.length === 0) return { added: 0, skipped: 0 }
  const outcome = await addListToAccountDictionary(leftover)
  const { terms } = await fetchAccountVocabulary()
  await keepLeftover(withoutTerms(leftover, terms), userId)
  return outcome
}

export async function forgetLeftoverTerms(): Promise<void> {
  await setDesktopSetting('custom_vocabulary_leftover', '')
}

/** With its owner: the next person on this computer must not see it. */
async function keepLeftover(terms: string[], userId: string | undefined): Promise<void> {
  await setDesktopSetting('custom_vocabulary_leftover', terms.length > 0 ? JSON.stringify({ userId, terms }) : '')
}

function parseLeftover(json: string | undefined, userId: string | undefined): string[] {
  const leftover = parseJson(json ?? '')
  return isRecord(leftover) && leftover.userId === userId ? textsOf(leftover.terms) : []
}

export async function refreshLocalDictionaryCopy(): Promise<void> {
  await changeAccountVocabulary(({ terms }) => terms)
}

export function isLearnedTerm({ sources }: Pick<AccountVocabulary, 'sources'>, term: string): boolean {
  return sources[termKey(term)] === LEARNED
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
  await keepLocalCopy(textsOf(body.terms))
  const userId = getSignedInUserId()
  const keys = [accountVocabularyQueryKey(userId), termPacksQueryKey(userId)]
  await Promise.all(keys.map((queryKey) => queryClient.invalidateQueries({ queryKey })))
}

/** Why the account would not take the term. */
function refusalOf(term: string, { terms, maxTermChars }: AccountVocabulary): Exclude<DictionaryOutcome, 'added'> {
  if (terms.some((known) => termKey(known) === termKey(term))) return 'already'
  return cleanTerm(term).length > maxTermChars ? 'tooLong' : 'full'
}

function withoutTerms(terms: readonly string[], removed: readonly string[]): string[] {
  const keys = new Set(removed.map(termKey))
  return terms.filter((term) => !keys.has(termKey(term)))
}

/** A stored list of terms. */
function parseTerms(json: string | undefined): string[] {
  return textsOf(parseJson(json ?? ''))
}

/** An answer that never comes would hold up every later change, in all windows. */
function requestVocabulary(request: CloudRequestInit): Promise<unknown> {
  const send = async (signal: AbortSignal): Promise<unknown> => {
    const reply = await fetchWithAuthRaw(apiPath`/preferences/vocabulary`, { ...request, signal })
    if (!reply.ok) throw new Error(`vocabulary_http_${reply.status}`)
    return reply.json().catch(() => null)
  }
  return withReadLimit(send, MINUTE, 'The request timed out.')
}

function parseAccountVocabulary(body: unknown): AccountVocabulary {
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

/** Without the copy, only this computer's next transcription is worse. */
async function keepLocalCopy(terms: string[]): Promise<void> {
  try {
    const copy = JSON.stringify(terms)
    if ((await readDesktopSettings()).custom_vocabulary !== copy) await setDesktopSetting('custom_vocabulary', copy)
  } catch (error) {
    console.warn('[vocabulary] local copy:', error)
  }
}
