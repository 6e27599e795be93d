/** Which packs a person has, and how many words one of their recordings listens for. */

import { getPreferences } from '@cloud/areas/preferences/preferences'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  EVERY_LANGUAGE,
  type HiddenPackWord,
  type HiddenPackWords,
  TERM_PACK_FAMILIES,
  type TermPackBudget,
  type TermPackDetail,
  type TermPackFamily,
  type TermPackSubject,
  type TermPacksOverview,
  type TermPackVersion,
  type WordShare,
} from '@shared/cloud/term-packs'
import { LEARNED } from '@shared/cloud/vocabulary'
import { interleavePackWords, termKey } from '@shared/text/vocabulary-terms'
import { findPack, PACKS, type Pack } from './packs'
import { getVocabulary } from './vocabulary'

/** Of one recording. The person's own words always go in; the packs share what is left. */
const MAX_CHARS = 2500
const UNIT_CHARS = 10
const WAITING_WORDS_SHOWN = 6
const RECORDINGS_ASKED = 20

interface RecordingWords {
  own: string[]
  learned: string[]
  packs: string[]
  /** Words of packs for which there is no room. */
  waiting: string[]
}

export function getTermPacks(store: Store, userId: string): TermPacksOverview {
  const language = recordingLanguageOf(store, userId)
  const packWords = new Set(
    enabledPacks(store, userId, language)
      .flatMap((pack) => shownWords(store, userId, pack))
      .map(termKey),
  )
  return {
    available: true,
    language,
    region: null,
    families: TERM_PACK_FAMILIES.map((family) => describeFamily(store, userId, family, language)),
    budget: budgetOf(listenedWords(store, userId)),
    alsoInPack: getVocabulary(store, userId)
      .terms.map(termKey)
      .filter((key) => packWords.has(key)),
  }
}

export function setTermPack(store: Store, userId: string, family: TermPackSubject, isEnabled: boolean): void {
  const sql = isEnabled
    ? 'INSERT OR IGNORE INTO enabled_term_packs (user_id, family) VALUES (?, ?)'
    : 'DELETE FROM enabled_term_packs WHERE user_id = ? AND family = ?'
  store.run(sql, userId, family)
}

export function getTermPack(store: Store, userId: string, packId: string): TermPackDetail {
  const { family, lang, region, updated, termCount, terms } = requirePack(packId)
  const hidden = hiddenKeys(store, userId, packId)
  return {
    id: packId,
    family,
    lang,
    region,
    version: updated,
    updated,
    termCount,
    enabled: enabledFamilies(store, userId).has(family),
    explanationLanguage: 'en',
    sources: [{ name: 'Quorvel', use: 'Words and explanations' }],
    attribution: [],
    licenceNotes: '',
    terms: terms.map((term) => ({ ...term, kind: 'term', hidden: hidden.has(termKey(term.term)) })),
  }
}

export function setPackWordHidden(
  store: Store,
  userId: string,
  packId: string,
  { word, hidden }: HiddenPackWord,
): HiddenPackWords {
  requirePack(packId)
  const sql = hidden
    ? 'INSERT OR IGNORE INTO hidden_pack_words (user_id, pack_id, term_key) VALUES (?, ?, ?)'
    : 'DELETE FROM hidden_pack_words WHERE user_id = ? AND pack_id = ? AND term_key = ?'
  store.run(sql, userId, packId, termKey(word))
  return { packId, hidden: [...hiddenKeys(store, userId, packId)] }
}

/** What one recording of theirs listens for. */
export function listenedWords(store: Store, userId: string): RecordingWords {
  const { terms, sources } = getVocabulary(store, userId)
  const isLearned = (term: string) => sources[termKey(term)] === LEARNED
  const known = new Set(terms.map(termKey))
  const packs = enabledPacks(store, userId, recordingLanguageOf(store, userId))
  const offered = interleavePackWords(packs.map((pack) => shownWords(store, userId, pack)))
  let chars = charsOf(terms)
  const words: RecordingWords = {
    own: terms.filter((term) => !isLearned(term)),
    learned: terms.filter(isLearned),
    packs: [],
    waiting: [],
  }
  for (const word of offered.filter((word) => !known.has(termKey(word)))) {
    const fits = words.waiting.length === 0 && chars + charsOf([word]) <= MAX_CHARS
    if (fits) chars += charsOf([word])
    ;(fits ? words.packs : words.waiting).push(word)
  }
  return words
}

function budgetOf({ own, learned, packs, waiting }: RecordingWords): TermPackBudget {
  const used = [...own, ...learned, ...packs]
  const freeChars = waiting.length > 0 ? 0 : Math.max(0, MAX_CHARS - charsOf(used))
  return {
    maxChars: MAX_CHARS,
    unitChars: UNIT_CHARS,
    own: shareOf(own),
    learned: shareOf(learned),
    shared: shareOf([]),
    packs: { ...shareOf(packs), waiting: waiting.length, waitingSample: waiting.slice(0, WAITING_WORDS_SHOWN) },
    topicChars: 0,
    freeChars,
    // Counted from the words in use, so that the meter is full exactly when no more fit.
    capacityWords: used.length + Math.floor(freeChars / UNIT_CHARS),
    // Live recordings are corrected by all of these words, too.
    liveKeytermsMax: 0,
  }
}

function shareOf(words: string[]): WordShare {
  return { count: words.length, chars: charsOf(words) }
}

/** With a separator after each word. */
function charsOf(words: string[]): number {
  return words.reduce((sum, word) => sum + word.length + 1, 0)
}

function describeFamily(store: Store, userId: string, family: TermPackSubject, language: string): TermPackFamily {
  const pack = findPack(family, language)
  return {
    family,
    enabled: enabledFamilies(store, userId).has(family),
    allLanguages: pack?.lang === EVERY_LANGUAGE,
    pack: pack ? versionOf(pack) : null,
    languages: PACKS.filter((each) => each.family === family).map(({ id, lang, region }) => ({
      lang,
      region,
      packId: id,
    })),
    hiddenCount: pack ? hiddenKeys(store, userId, pack.id).size : 0,
    suggested: false,
  }
}

function versionOf({ family: _, terms: __, ...version }: Pack): TermPackVersion {
  return version
}

function enabledPacks(store: Store, userId: string, language: string): Pack[] {
  const enabled = enabledFamilies(store, userId)
  return TERM_PACK_FAMILIES.filter((family) => enabled.has(family)).flatMap(
    (family) => findPack(family, language) ?? [],
  )
}

function enabledFamilies(store: Store, userId: string): Set<string> {
  const rows = store.all<{ family: string }>('SELECT family FROM enabled_term_packs WHERE user_id = ?', userId)
  return new Set(rows.map(({ family }) => family))
}

function shownWords(store: Store, userId: string, { id, terms }: Pack): string[] {
  const hidden = hiddenKeys(store, userId, id)
  return terms.map(({ term }) => term).filter((term) => !hidden.has(termKey(term)))
}

function hiddenKeys(store: Store, userId: string, packId: string): Set<string> {
  const sql = 'SELECT term_key FROM hidden_pack_words WHERE user_id = ? AND pack_id = ?'
  return new Set(store.all<{ term_key: string }>(sql, userId, packId).map(({ term_key }) => term_key))
}

function requirePack(packId: string): Pack {
  const pack = PACKS.find(({ id }) => id === packId)
  if (!pack) throw notFound('Term pack')
  return pack
}

/** The one that most of the newest recordings are in; without recordings, or when two are even, that of the interface. */
function recordingLanguageOf(store: Store, userId: string): string {
  const ownLanguage = getPreferences(store, userId, 'uiLanguage').uiLanguage?.slice(0, 2) ?? 'en'
  const row = store.get<{ language: string }>(
    `SELECT language, count(*) AS recordings FROM (
       SELECT substr(language, 1, 2) AS language FROM transcripts
       JOIN work_sessions AS session ON session.id = session_id
       WHERE user_id = ? AND language IS NOT NULL ORDER BY created_at DESC LIMIT ${RECORDINGS_ASKED}
     ) GROUP BY language ORDER BY recordings DESC, language = ? DESC LIMIT 1`,
    userId,
    ownLanguage,
  )
  return row?.language ?? ownLanguage
}
