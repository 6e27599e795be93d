export { type Direction, directionOf, safeLocale } from '@shared/messages/locale'

export const UI_LANGUAGES = [
  'en',
  'ar',
  'da',
  'de',
  'es',
  'fi',
  'fr',
  'hi',
  'id',
  'it',
  'ja',
  'ko',
  'nb',
  'nl',
  'pl',
  'pt',
  'ru',
  'sv',
  'tr',
  'zh',
] as const

export type UiLanguage = (typeof UI_LANGUAGES)[number]
/** `auto` follows the system. */
export type UiLanguageChoice = UiLanguage | 'auto'

export const SOURCE_LANGUAGE = 'en'

interface UiLanguageInputs {
  account?: string | null
  device?: string | null
  system?: string | null
}

export interface PickedUiLanguage {
  language: UiLanguage
  source: keyof UiLanguageInputs | 'default'
}

const TAG_ALIASES = new Map([
  ['in', 'id'],
  ['no', 'nb'],
  ['nn', 'nb'],
])

export function isUiLanguage(value: unknown): value is UiLanguage {
  return UI_LANGUAGES.some((language) => language === value)
}

export function intlLocaleFor(language: UiLanguage): string {
  return language === 'pt' ? 'pt-BR' : language
}

/** A language that we do not ship gives null, never its neighbour. */
export function uiLanguageFromTag(tag: string | null | undefined): UiLanguage | null {
  const [primary = ''] = (tag ?? '').trim().toLowerCase().split(/[-_]/)
  const code = TAG_ALIASES.get(primary) ?? primary
  return isUiLanguage(code) ? code : null
}

export function pickUiLanguage({ account, device, system }: UiLanguageInputs): PickedUiLanguage {
  if (isUiLanguage(account)) return { language: account, source: 'account' }
  if (isUiLanguage(device)) return { language: device, source: 'device' }
  const systemLanguage = uiLanguageFromTag(system)
  return systemLanguage
    ? { language: systemLanguage, source: 'system' }
    : { language: SOURCE_LANGUAGE, source: 'default' }
}
