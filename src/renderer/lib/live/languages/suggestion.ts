/*
 * Chooses the language for a new live recording from hints of falling weight: the stored setting,
 * the last live language, the profile and system languages, then the interface language. If none
 * of them decides, it is automatic detection. The last live language is also kept here in local
 * storage, and the caller passes it in as a hint.
 */
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import {
  AUTO_LANGUAGE,
  findLiveLanguage,
  LIVE_LANGUAGES,
  type LiveLanguageTable,
  normalizeLiveLanguageCode,
} from '@shared/text/live-languages'

export interface LanguageHints {
  /** The setting `default_language`. */
  storedDefault?: string | null
  lastLiveLanguage?: string | null
  uiLanguage?: string | null
  profileLanguage?: string | null
  usualLanguage?: string | null
  systemLocale?: string | null
  systemLanguages?: readonly string[] | null
  navigatorLanguage?: string | null
}

/** The language that a new live recording offers. */
export function suggestLiveLanguage(hints: LanguageHints, table: LiveLanguageTable = LIVE_LANGUAGES): string {
  // Not tested for being live, so a stored "id" is returned even where it is record-only.
  const stored = findLiveLanguage(hints.storedDefault, table)
  if (stored) return stored.code
  // Comes before the lookups so that detection, once chosen, holds: "multi" with the profile
  // language "nl" stays "multi".
  if (normalizeLiveLanguageCode(hints.lastLiveLanguage) === AUTO_LANGUAGE.code) return AUTO_LANGUAGE.code
  const last = liveCodeOf(hints.lastLiveLanguage, table)
  if (last) return last
  const lookedUp = suggestFromLookups(hints, table)
  // "multi" here means a standard language or no match at all. Either way the interface language
  // still gets its turn.
  if (lookedUp !== AUTO_LANGUAGE.code) return lookedUp
  return liveCodeOf(hints.uiLanguage, table) ?? AUTO_LANGUAGE.code
}

/** The first hint that names a language decides. Automatic detection covers the standard ones, so those give "multi". */
function suggestFromLookups(hints: LanguageHints, table: LiveLanguageTable = LIVE_LANGUAGES): string {
  const { profileLanguage, usualLanguage, systemLocale, systemLanguages, navigatorLanguage } = hints
  const lookups = [profileLanguage, usualLanguage, systemLocale, ...(systemLanguages ?? []), navigatorLanguage]
  // Hints without a row drop out, so "xx" followed by "cs-CZ" gives "cs". The order of the list is
  // the priority.
  const [row] = lookups.flatMap((hint) => findLiveLanguage(hint, table) ?? [])
  return row && (row.live !== 'standard' || row.sonioxOnly) ? row.code : AUTO_LANGUAGE.code
}

/**
 * A function, so the key is worked out at each read and write and not once at loading.
 */
const lastLanguageKey = () => namespacedCacheKey('quorvel', 'last-live-language')

/** Of the signed-in user on this computer. */
export function readLastLiveLanguage(): string | null {
  // Saving writes the code as it is, so it is normalized here.
  return normalizeLiveLanguageCode(localStore.read(lastLanguageKey()))
}

export function saveLastLiveLanguage(code: string): void {
  localStore.write(lastLanguageKey(), code)
}

function liveCodeOf(hint: unknown, table: LiveLanguageTable): string | null {
  const row = findLiveLanguage(hint, table)
  return row && row.live !== 'none' ? row.code : null
}
