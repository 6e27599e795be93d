/** `none` can be recorded and transcribed afterwards. `premium` needs the high-accuracy model, and counts as live. */
export const LIVE_TIERS = ['standard', 'premium', 'none'] as const
/**
 * Derived from the array, so a tier added there is allowed here at once. Without `as const` this
 * would be any string.
 */
type LiveTier = (typeof LIVE_TIERS)[number]

export interface LiveLanguage {
  /**
   * In lower case with underscores, as in `de_ch`. Lookups compare it exactly with a normalized
   * code, so a row spelled `de-CH` would never be found.
   */
  code: string
  /** In English. */
  name: string
  live: LiveTier
  /** Live for this account only. */
  sonioxOnly?: true
}

export type LiveLanguageTable = readonly LiveLanguage[]

/**
 * Not a row of `LIVE_LANGUAGES`, so it is missing from the count and from `CODES`, and lookups
 * have to treat it apart.
 */
export const AUTO_LANGUAGE: LiveLanguage = { code: 'multi', name: 'Auto-detect', live: 'standard' }

/**
 * The order of the keys is the order of the rows. A code belongs in one of the three tables only,
 * as nothing merges duplicates.
 */
const STANDARD = { en: 'English', es: 'Spanish', fr: 'French', de: 'German', it: 'Italian', pt: 'Portuguese' }

const PREMIUM = {
  nl: 'Dutch',
  ar: 'Arabic',
  zh: 'Chinese (Mandarin)',
  da: 'Danish',
  fi: 'Finnish',
  he: 'Hebrew',
  hi: 'Hindi',
  ja: 'Japanese',
  ko: 'Korean',
  no: 'Norwegian',
  pl: 'Polish',
  ru: 'Russian',
  sv: 'Swedish',
  tr: 'Turkish',
  vi: 'Vietnamese',
}

const RECORD_ONLY = {
  af: 'Afrikaans',
  sq: 'Albanian',
  am: 'Amharic',
  hy: 'Armenian',
  az: 'Azerbaijani',
  eu: 'Basque',
  be: 'Belarusian',
  bn: 'Bengali',
  bs: 'Bosnian',
  bg: 'Bulgarian',
  my: 'Burmese',
  ca: 'Catalan',
  hr: 'Croatian',
  cs: 'Czech',
  et: 'Estonian',
  gl: 'Galician',
  ka: 'Georgian',
  el: 'Greek',
  gu: 'Gujarati',
  ha: 'Hausa',
  hu: 'Hungarian',
  is: 'Icelandic',
  id: 'Indonesian',
  kn: 'Kannada',
  kk: 'Kazakh',
  km: 'Khmer',
  lo: 'Lao',
  lv: 'Latvian',
  lt: 'Lithuanian',
  mk: 'Macedonian',
  ms: 'Malay',
  ml: 'Malayalam',
  mt: 'Maltese',
  mi: 'Maori',
  mr: 'Marathi',
  mn: 'Mongolian',
  ne: 'Nepali',
  nn: 'Norwegian Nynorsk',
  fa: 'Persian',
  pa: 'Punjabi',
  ro: 'Romanian',
  sr: 'Serbian',
  sk: 'Slovak',
  sl: 'Slovenian',
  sw: 'Swahili',
  de_ch: 'Swiss German',
  tl: 'Tagalog',
  ta: 'Tamil',
  te: 'Telugu',
  th: 'Thai',
  uk: 'Ukrainian',
  ur: 'Urdu',
  uz: 'Uzbek',
  cy: 'Welsh',
}

/** In the order of the picker. */
export const LIVE_LANGUAGES: LiveLanguageTable = [
  ...toRows(STANDARD, 'standard'),
  ...toRows(PREMIUM, 'premium'),
  ...toRows(RECORD_ONLY, 'none'),
]

/**
 * The standard and premium rows: 6 + 15 = 21.
 */
export const LIVE_LANGUAGE_COUNT = LIVE_LANGUAGES.filter(({ live }) => live !== 'none').length

/**
 * Keys are in the normalized form, and values are final codes, because an alias is resolved in one
 * step and never followed further.
 */
const LIVE_LANGUAGE_ALIASES: ReadonlyMap<string, string> = new Map([
  ['auto', AUTO_LANGUAGE.code],
  ['cmn', 'zh'],
  ['fil', 'tl'],
  ['gsw', 'de_ch'],
  ['in', 'id'],
  ['iw', 'he'],
  ['nb', 'no'],
])

const CODES = new Set(LIVE_LANGUAGES.map(({ code }) => code))
const MAX_CODE_LENGTH = 16

/** A setting, a profile field or a locale as a code of the built-in table, or "multi". Null for anything else. */
export function normalizeLiveLanguageCode(raw: unknown): string | null {
  if (typeof raw !== 'string') return null
  const key = raw.trim().toLowerCase().replaceAll('-', '_')
  // The first part holds letters only, later parts digits too. Empty text, "en_" and "de_ch.utf_8"
  // all fail here.
  if (key.length > MAX_CODE_LENGTH || !/^[a-z]+(_[a-z\d]+)*$/.test(key)) return null
  // The whole key goes first, or "de-CH" would end as `de` instead of `de_ch`.
  const whole = resolveAlias(key)
  if (whole === AUTO_LANGUAGE.code || CODES.has(whole)) return whole
  // Drops everything from the first underscore: "pt-BR" gives `pt`, and "iw-IL" gives `iw`, then
  // `he`.
  const base = resolveAlias(key.replace(/_.*/, ''))
  return CODES.has(base) ? base : null
}

export function findLiveLanguage(raw: unknown, table: LiveLanguageTable = LIVE_LANGUAGES): LiveLanguage | undefined {
  const code = normalizeLiveLanguageCode(raw)
  // A null code equals no row, so unreadable input gives undefined. So does "multi" with the
  // default table.
  return table.find((row) => row.code === code)
}

/** "multi" when the text names no language of the table. */
export function toLiveLanguageCode(raw: unknown, table: LiveLanguageTable = LIVE_LANGUAGES): string {
  return (findLiveLanguage(raw, table) ?? AUTO_LANGUAGE).code
}

function toStoredDefaultLanguage(code: string): string {
  return code === AUTO_LANGUAGE.code ? 'auto' : code
}

/** The engine spells automatic detection as the setting does. */
export const toLocalEngineLanguage = toStoredDefaultLanguage

function resolveAlias(key: string): string {
  return LIVE_LANGUAGE_ALIASES.get(key) ?? key
}

/**
 * A hoisted declaration, since `LIVE_LANGUAGES` calls it above while the module loads.
 */
function toRows(names: Record<string, string>, live: LiveTier): LiveLanguage[] {
  return Object.entries(names).map(([code, name]) => ({ code, name, live }))
}
