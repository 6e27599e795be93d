import { getT, languageName } from '@renderer/lib/i18n'
import { BASE_LANGUAGES, ENGLISH_VARIANTS, type LanguageOption } from '@shared/text/languages'
import { autoDetectWords, languageWords } from './words'

interface LanguageMeta {
  label: string
  short: string
  /** Empty where there is no flag. */
  countryCode: string
}

const COUNTRIES = new Map([
  ...[...BASE_LANGUAGES, ...ENGLISH_VARIANTS].map(({ value, country }) => [value, country] as const),
  ...BASE_LANGUAGES.map(({ label, country }) => [label.toLowerCase(), country] as const),
  ['en_gb', 'gb'],
  ['pt_br', 'br'],
  ['nb', 'no'],
])

/** Takes a code or an English name. */
export function getLanguageCountryCode(language: string | null | undefined): string {
  if (!language) return ''
  return COUNTRIES.get(language.toLowerCase().replace('-', '_')) ?? COUNTRIES.get(baseOf(language)) ?? ''
}

export function getLanguageMeta(code: string | null | undefined): LanguageMeta {
  const { t } = getT(languageWords)
  if (!code) return { label: t('languageUnknown'), short: '??', countryCode: '' }
  if (code.toLowerCase() === 'auto')
    return { label: getT(autoDetectWords).t('autoDetect'), short: t('languageAutoShort'), countryCode: '' }

  const short = getLanguageName(code)
  const base = BASE_LANGUAGES.find(({ value }) => value === baseOf(code))
  return {
    label: base ? displayLanguageName(base.value, base.label) : short,
    short,
    countryCode: getLanguageCountryCode(code),
  }
}

function displayLanguageName(code: string, englishName: string): string {
  return languageName(code, englishName)
}

export function languageOptionLabel({ value, label }: LanguageOption): string {
  return value === '' ? getT(autoDetectWords).t('autoDetect') : displayLanguageName(value, label)
}

/** The short form, such as "EN". */
function getLanguageName(code: string | null | undefined): string {
  return code ? baseOf(code).toUpperCase() : getT(languageWords).t('languageUnknown')
}

function baseOf(code: string): string {
  return code.toLowerCase().replace(/[-_].*/, '')
}
