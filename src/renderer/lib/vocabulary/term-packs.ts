/** Ready-made word lists for a subject. The cloud knows which the person has; this computer keeps their words. */

import { useAuthStore } from '@renderer/lib/account/auth-store'
import { type CloudRequestInit, fetchWithAuthRaw, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { withLock } from '@renderer/lib/locks'
import { queryClient } from '@renderer/lib/query-client'
import { readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import {
  type HiddenPackWord,
  type HiddenPackWords,
  isTermPackFamily,
  type PackTerm,
  type TermPackBudget,
  type TermPackDetail,
  type TermPackFamily,
  type TermPackSource,
  type TermPackSubject,
  type TermPackSwitch,
  type TermPacksOverview,
  type WordShare,
} from '@shared/cloud/term-packs'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord, numberOr, textOr, textsOf } from '@shared/json'
import { interleavePackWords, termKey } from '@shared/text/vocabulary-terms'
import { MINUTE } from '@shared/time/durations'
import { useMutation, useQuery } from '@tanstack/react-query'

/**
 * Carries the HTTP status beside the message, so that a caller can tell a missing service from a
 * failed one. A reply that arrived but cannot be read has status 200.
 */
class TermPacksError extends Error {
  override name = 'TermPacksError'

  constructor(
    message: string,
    /** 0 when no reply came. */
    readonly status: number,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

/** The service has no term packs. That is no failure: the feature is off. */
function isTermPacksMissing(error: unknown): boolean {
  // Only a 404 counts. Status 0 (no reply) or a 503 stays a failure, so `fetchEnabledPackWords`
  // does not empty this computer's copy because of one.
  return error instanceof TermPacksError && error.status === 404
}

/** The same user as in the keys of the hooks. */
export const getSignedInUserId = () => useAuthStore.getState().user?.id

/**
 * The user is part of the key, so two accounts never share a cached overview. The same key also
 * names the mutations of `useSetTermPackFamily`, which counts its pending ones by it.
 */
export const termPacksQueryKey = (userId: string | null | undefined) => ['term-packs', userId]
/**
 * The order matters: `setTermPackWordHidden` keeps the first three parts to reach one pack in each
 * language.
 */
const termPackQueryKey = (userId: string | null | undefined, packId = '', language = '') =>
  ['term-pack', userId, packId, language] as const

/**
 * While the first answer is pending, `available`, `off` and `failed` are all false, which is how a
 * caller recognises loading.
 */
export function useTermPacks() {
  const userId = useAuthStore(({ user }) => user?.id)
  const { data, error, refetch } = useQuery({
    queryKey: termPacksQueryKey(userId),
    queryFn: getTermPacks,
    enabled: Boolean(userId),
    staleTime: MINUTE,
    retry: false,
  })
  // A 404 means off only while there is no data. Once an overview is cached, a later error leaves
  // it in place, and `failed` stays false too.
  const off = !userId || data?.available === false || (!data && isTermPacksMissing(error))
  return { overview: data, available: data?.available === true, off, failed: Boolean(error) && !data && !off, refetch }
}

export function useTermPack(packId: string | undefined, language: string) {
  const userId = useAuthStore(({ user }) => user?.id)
  return useQuery({
    queryKey: termPackQueryKey(userId, packId, language),
    // The empty string only satisfies the type: without a `packId` the query is not enabled.
    queryFn: () => getTermPack(packId ?? '', language),
    enabled: Boolean(userId && packId),
  })
}

/** The switch moves at once, and back when the service refuses. */
export function useSetTermPackFamily(onFailure?: (family: TermPackSubject) => void) {
  const queryKey = termPacksQueryKey(useAuthStore(({ user }) => user?.id))
  return useMutation({
    mutationFn: ({ family, enabled }: { family: TermPackSubject; enabled: boolean }) =>
      setTermPackFamily(family, enabled),
    async onMutate({ family, enabled }) {
      // A fetch already under way could land after the switch has moved and put the old position
      // back.
      await queryClient.cancelQueries({ queryKey, exact: true })
      // Has to be read before `showSwitch` overwrites it.
      const before = queryClient.getQueryData<TermPacksOverview>(queryKey)?.families.find((it) => it.family === family)
      showSwitch(queryKey, family, enabled)
      // Becomes the third argument of `onError`. Without a cached overview, the opposite of the
      // wanted position is taken as the earlier one.
      return before?.enabled ?? !enabled
    },
    // This mutation still counts as pending here, so a count of 1 means that no other waits. With
    // two switches queued, the first answer is not shown, and the second, which has both changes,
    // is.
    onSuccess(overview) {
      // While another switch waits for its own answer, this one does not know of it yet.
      if (queryClient.isMutating({ mutationKey: queryKey }) === 1) queryClient.setQueryData(queryKey, overview)
      refreshTermPackWords()
    },
    // `wasEnabled` is undefined, and so false, when `onMutate` itself threw.
    onError(error, { family }, wasEnabled = false) {
      console.warn('[vocabulary] subject not changed:', error)
      // Puts back this one subject and not the whole earlier overview, which would also undo
      // switches moved since. The invalidation below then fetches the true state.
      showSwitch(queryKey, family, wasEnabled)
      void queryClient.invalidateQueries({ queryKey })
      onFailure?.(family)
    },
    mutationKey: queryKey,
    // One after the other: the answer to each has all of them.
    scope: { id: 'term-packs' },
  })
}

/**
 * Changes one subject in the cached overview. With nothing cached the updater returns undefined,
 * and the query client then writes nothing.
 */
function showSwitch(queryKey: readonly unknown[], family: TermPackSubject, enabled: boolean): void {
  queryClient.setQueryData<TermPacksOverview>(
    queryKey,
    (overview) =>
      overview && {
        ...overview,
        families: overview.families.map((each) => (each.family === family ? { ...each, enabled } : each)),
      },
  )
}

/**
 * Asks the service itself and not the query cache, so `fetchEnabledPackWords` gets the current
 * switches even while the cached overview still counts as fresh.
 */
export async function getTermPacks(): Promise<TermPacksOverview> {
  return parseTermPacksOverview(await requestTermPacks(apiPath`/preferences/term-packs`))
}

/**
 * The answer is the whole overview, not just the changed subject, which is why `onSuccess` can put
 * it in the cache as it is.
 */
async function setTermPackFamily(family: TermPackSubject, enabled: boolean): Promise<TermPacksOverview> {
  const change: TermPackSwitch = { enabled }
  return parseTermPacksOverview(await requestTermPacks(apiPath`/preferences/term-packs/families/${family}`, change))
}

/** `language` is that of the overview: a pack for every language explains its words in it. */
export async function getTermPack(packId: string, language: string): Promise<TermPackDetail> {
  return parseTermPackDetail(
    await requestTermPacks(withQuery(apiPath`/preferences/term-packs/${packId}`, { language })),
  )
}

/**
 * Unlike the switch of a subject, a word changes on screen only after the service has agreed. The
 * reply lists the hidden words of the pack, and that list decides for each cached term, not just
 * for `word`.
 */
export async function setTermPackWordHidden(packId: string, word: string, hidden: boolean): Promise<void> {
  // Taken before the request, so that the reply goes to the cache of the user who asked, even if
  // another has signed in meanwhile.
  const userId = getSignedInUserId()
  const change: HiddenPackWord = { word, hidden }
  const reply = await requestTermPacks(apiPath`/preferences/term-packs/${packId}/hidden`, change)
  if (!isRecord(reply) || !Array.isArray(reply.hidden)) throw new TermPacksError('term_pack_bad_response', 200)
  // The entries are compared unchanged with `termKey` of each term, so they match only in that
  // form.
  const hiddenKeys = new Set((reply as unknown as HiddenPackWords).hidden)
  // The key without its language matches by prefix, so a pack opened in two languages is updated
  // in both.
  queryClient.setQueriesData<TermPackDetail>(
    { queryKey: termPackQueryKey(userId, packId).slice(0, 3) },
    (pack) =>
      pack && { ...pack, terms: pack.terms.map((term) => ({ ...term, hidden: hiddenKeys.has(termKey(term.term)) })) },
  )
  // The overview has a `hiddenCount` for each subject, which this change can make stale.
  void queryClient.invalidateQueries({ queryKey: termPacksQueryKey(userId) })
  refreshTermPackWords()
}

/**
 * The one way to the service for this module. Whatever goes wrong on the way is thrown as a
 * `TermPacksError`, with the status of the caught error if it has a numeric one.
 */
async function requestTermPacks(path: string, change?: object): Promise<unknown> {
  const options: CloudRequestInit = change ? { method: 'PUT', body: JSON.stringify(change) } : {}
  const reply = await fetchWithAuthRaw(path, options).catch((error: unknown) => {
    const status = isRecord(error) && typeof error.status === 'number' ? error.status : 0
    throw new TermPacksError(errorMessage(error) || 'term_packs_request_failed', status, { cause: error })
  })
  if (!reply.ok) throw new TermPacksError(`term_packs_http_${reply.status}`, reply.status)
  // A body that is not JSON becomes null, which the callers' shape checks turn into a bad-response
  // error instead of a syntax error.
  return reply.json().catch(() => null)
}

/** Starts `syncTermPackWords`. This computer's next transcription is only a little worse without it. */
export function refreshTermPackWords(): void {
  void syncTermPackWords().catch((error) => console.warn('[vocabulary] pack words:', error))
}

/**
 * Brings this computer's copy of the pack words up to date. One run after the other: the words of a subject may still be
 * on their way when it is switched off.
 */
export function syncTermPackWords(): Promise<void> {
  return withLock('term-pack-words', async () => {
    // Remembered before the fetch and compared after it: if the user changes in between, the words
    // are dropped and not stored for the wrong person.
    const userId = getSignedInUserId()
    // One that never gets an answer would hold back all later ones.
    const words = JSON.stringify(await withReadLimit(fetchEnabledPackWords, MINUTE, 'The request timed out.'))
    // A computer without the setting counts as having an empty list, so an account without packs
    // causes no write.
    const { term_pack_vocabulary: known = '[]' } = await readDesktopSettings()
    // The JSON texts are compared, so a new order of the same words is written as well.
    if (known !== words && getSignedInUserId() === userId) await setDesktopSetting('term_pack_vocabulary', words)
  })
}

/**
 * An empty list and an error mean different things to `syncTermPackWords`: the first clears the
 * stored words, the second leaves them as they are.
 */
async function fetchEnabledPackWords(): Promise<string[]> {
  const overview = await getTermPacks().catch((error: unknown) => {
    if (isTermPacksMissing(error)) return null
    throw error
  })
  if (!overview?.available) return []
  // A subject can be on and still have no pack, in which case it adds nothing.
  const versions = overview.families.flatMap(({ enabled, pack }) => (enabled && pack ? [pack.id] : []))
  // If one pack fails, the whole run fails, so a partial list never replaces a complete one.
  const packs = await Promise.all(versions.map((id) => getTermPack(id, overview.language)))
  // Hidden words go before the lists are interleaved, so they take no turn from a visible one.
  return interleavePackWords(packs.map(({ terms }) => terms.filter(({ hidden }) => !hidden).map(({ term }) => term)))
}

/**
 * Only `available` has to be right. Other fields fall back to a default, and entries that cannot
 * be used are left out.
 */
export function parseTermPacksOverview(body: unknown): TermPacksOverview {
  if (!isRecord(body) || typeof body.available !== 'boolean') throw new TermPacksError('term_packs_bad_response', 200)
  const language = textOr(body.language, 'en')
  const nothing = { language, region: null, families: [], budget: parseBudget(null), alsoInPack: [] }
  if (!body.available) return { available: false, ...nothing }
  return {
    available: true,
    language,
    region: textOr(body.region, null),
    families: listOf(body.families).flatMap((family) => parseFamily(family) ?? []),
    budget: parseBudget(body.budget),
    alsoInPack: textsOf(body.alsoInPack).map((term) => term.toLocaleLowerCase()),
  }
}

/** Null for a subject that this version does not know. */
function parseFamily(family: unknown): TermPackFamily | null {
  // `flatMap` with `?? []` in the caller drops the null, so one unknown subject does not spoil the
  // others.
  if (!isRecord(family) || !isTermPackFamily(family.family)) return null
  const { pack } = family
  return {
    family: family.family,
    enabled: family.enabled === true,
    allLanguages: family.allLanguages === true,
    pack:
      isRecord(pack) && isNonEmptyText(pack.id)
        ? {
            id: pack.id,
            lang: textOr(pack.lang, ''),
            region: textOr(pack.region, null),
            termCount: numberOr(pack.termCount, 0),
            examples: textsOf(pack.examples),
            updated: textOr(pack.updated, ''),
          }
        : null,
    languages: listOf(family.languages).flatMap((each) =>
      isRecord(each) && isNonEmptyText(each.packId)
        ? [{ lang: textOr(each.lang, ''), region: textOr(each.region, null), packId: each.packId }]
        : [],
    ),
    hiddenCount: numberOr(family.hiddenCount, 0),
    suggested: family.suggested === true,
  }
}

/**
 * Anything unreadable counts as zero, so even `parseBudget(null)` gives a full budget that
 * `termPackMeter` can work with.
 */
function parseBudget(budget: unknown): TermPackBudget {
  const read = isRecord(budget) ? budget : {}
  const packs = isRecord(read.packs) ? read.packs : {}
  return {
    maxChars: numberOr(read.maxChars, 0),
    unitChars: numberOr(read.unitChars, 0),
    own: parseShare(read.own),
    learned: parseShare(read.learned),
    shared: parseShare(read.shared),
    packs: {
      ...parseShare(packs),
      waiting: numberOr(packs.waiting, 0),
      waitingSample: textsOf(packs.waitingSample),
    },
    topicChars: numberOr(read.topicChars, 0),
    freeChars: numberOr(read.freeChars, 0),
    capacityWords: numberOr(read.capacityWords, 0),
    liveKeytermsMax: numberOr(read.liveKeytermsMax, 0),
  }
}

function parseShare(share: unknown): WordShare {
  return isRecord(share) ? { count: numberOr(share.count, 0), chars: numberOr(share.chars, 0) } : { count: 0, chars: 0 }
}

export function parseTermPackDetail(body: unknown): TermPackDetail {
  // Stricter than the overview: without an id, a known subject and a list of terms there is
  // nothing to show, so it throws.
  if (!isRecord(body) || !isNonEmptyText(body.id) || !isTermPackFamily(body.family) || !Array.isArray(body.terms)) {
    throw new TermPacksError('term_pack_bad_response', 200)
  }
  // Filtered before `termCount` is set, because the fallback counts just the usable terms.
  const terms = body.terms.flatMap((term) => parseTerm(term) ?? [])
  return {
    id: body.id,
    family: body.family,
    lang: textOr(body.lang, ''),
    region: textOr(body.region, null),
    version: textOr(body.version, ''),
    updated: textOr(body.updated, ''),
    termCount: typeof body.termCount === 'number' ? body.termCount : terms.length,
    enabled: body.enabled === true,
    explanationLanguage: textOr(body.explanationLanguage, ''),
    sources: listOf(body.sources).flatMap((source) =>
      isRecord(source) && isNonEmptyText(source.name) ? [source as unknown as TermPackSource] : [],
    ),
    attribution: textsOf(body.attribution),
    licenceNotes: textOr(body.licenceNotes, ''),
    terms,
  }
}

function parseTerm(term: unknown): PackTerm | null {
  // A term without text is dropped. Its other fields may be missing, and `lang` is then left out
  // altogether, not set to an empty text.
  if (!isRecord(term) || !isNonEmptyText(term.term)) return null
  return {
    term: term.term,
    category: textOr(term.category, ''),
    kind: textOr(term.kind, ''),
    explanation: textOr(term.explanation, ''),
    ...(isNonEmptyText(term.lang) && { lang: term.lang }),
    hidden: term.hidden === true,
  }
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
