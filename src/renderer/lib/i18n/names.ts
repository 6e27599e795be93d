import { isolateFor } from '@shared/messages/format'
import { intlLocaleFor, SOURCE_LANGUAGE, type UiLanguage } from './languages'
import { getEffectiveUiLanguage } from './runtime'

/** Each language's name for itself. The names in other scripts than Latin appear in pickers in this order. */
const NATIVE_NAMES: Record<UiLanguage, { name: string; short?: string }> = {
  en: { name: 'English' },
  da: { name: 'Dansk' },
  de: { name: 'Deutsch' },
  es: { name: 'Español' },
  fi: { name: 'Suomi' },
  fr: { name: 'Français' },
  id: { name: 'Bahasa Indonesia', short: 'Indonesia' },
  it: { name: 'Italiano' },
  nb: { name: 'Norsk bokmål', short: 'Norsk' },
  nl: { name: 'Nederlands' },
  pl: { name: 'Polski' },
  pt: { name: 'Português (Brasil)', short: 'Português' },
  sv: { name: 'Svenska' },
  tr: { name: 'Türkçe' },
  ru: { name: 'Русский' },
  ar: { name: 'العربية' },
  hi: { name: 'हिन्दी' },
  zh: { name: '简体中文', short: '中文' },
  ja: { name: '日本語' },
  ko: { name: '한국어' },
}

/** Transcription codes whose second part is not the region that it seems to be. */
const TAGS_OF_ODD_CODES = new Map([
  ['ak_tw', 'tw'],
  ['en_uk', 'en-GB'],
])

export function languageName(
  code: string,
  englishName: string,
  nameCase: 'title' | 'sentence' = 'title',
  language: UiLanguage = getEffectiveUiLanguage(),
): string {
  if (language === SOURCE_LANGUAGE) return englishName
  const locale = intlLocaleFor(language)
  const name = displayName(TAGS_OF_ODD_CODES.get(code) ?? code.replaceAll('_', '-'), locale)
  if (!name) return englishName
  return nameCase === 'title' ? inTitleCase(name, locale) : name
}

/** "French (Canada)" for `fr` and `ca`. Without a name for it, the tag itself. */
export function packLanguageName(language: string, region: string | null, everyLanguage: string): string {
  if (!language || language === '*') return everyLanguage
  const tag = region ? `${language}-${region.toUpperCase()}` : language
  const locale = intlLocaleFor(getEffectiveUiLanguage())
  return inTitleCase(displayName(tag, locale) ?? tag, locale)
}

function inTitleCase(name: string, locale: string): string {
  return name.replace(/^./u, (first) => first.toLocaleUpperCase(locale))
}

export function nativeLanguageName(code: UiLanguage): string {
  return NATIVE_NAMES[code].name
}

export function shortNativeLanguageName(code: UiLanguage): string {
  return NATIVE_NAMES[code].short ?? NATIVE_NAMES[code].name
}

/** English, then the Latin names by the alphabet, then the other scripts. */
export function pickerOrder(codes: readonly UiLanguage[]): UiLanguage[] {
  const tableOrder = Object.keys(NATIVE_NAMES)
  const isLatin = (code: UiLanguage) => /^\p{Script=Latin}/u.test(nativeLanguageName(code))
  const others = codes.filter((code) => code !== SOURCE_LANGUAGE)
  return [
    ...codes.filter((code) => code === SOURCE_LANGUAGE),
    ...others.filter(isLatin).sort((a, b) => nativeLanguageName(a).localeCompare(nativeLanguageName(b), 'en')),
    ...others.filter((code) => !isLatin(code)).sort((a, b) => tableOrder.indexOf(a) - tableOrder.indexOf(b)),
  ]
}

export function listNames(names: readonly string[], language: UiLanguage = getEffectiveUiLanguage()): string {
  if (names.length < 2) return names.join('')
  if (language === SOURCE_LANGUAGE) return `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
  const locale = intlLocaleFor(language)
  return new Intl.ListFormat(locale, { type: 'conjunction' }).format(names.map((name) => isolateFor(locale, name)))
}

function displayName(tag: string, locale: string): string | undefined {
  try {
    return new Intl.DisplayNames(locale, { type: 'language', fallback: 'none' }).of(tag)
  } catch {
    return undefined
  }
}
