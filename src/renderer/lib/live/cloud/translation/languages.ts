import { LIVE_LANGUAGES } from '@shared/text/live-languages'

/** Other spellings of the offered codes. */
const LANGUAGE_ALIASES = new Map([
  ['cmn', 'zh'],
  ['fil', 'tl'],
  ['in', 'id'],
  ['iw', 'he'],
  ['nb', 'no'],
  ['nn', 'no'],
])

const VARIANTS = ['de_ch', 'nn']
const NO_LANGUAGE = ['', 'multi', 'auto', 'und']

export const CAPTION_TRANSLATION_LANGUAGES: readonly { code: string; name: string }[] = LIVE_LANGUAGES.filter(
  ({ code }) => !VARIANTS.includes(code),
).map(({ code, name }) => ({ code, name }))

/** A code of two or three letters; null for automatic detection and for anything else. */
export function normalizeCaptionLanguage(raw: unknown): string | null {
  if (typeof raw !== 'string') return null
  const key = raw.trim().toLowerCase().replaceAll('-', '_')
  if (NO_LANGUAGE.includes(key)) return null
  const base = key.replace(/_.*/, '')
  const code = LANGUAGE_ALIASES.get(base) ?? base
  return /^[a-z]{2,3}$/.test(code) ? code : null
}

/** The saved choice, else the application's language, else the first one offered: never the spoken language. */
export function pickTranslationTarget(inputs: {
  captionLanguage?: unknown
  saved?: unknown
  uiLanguage?: unknown
}): string {
  const spoken = normalizeCaptionLanguage(inputs.captionLanguage)
  const offered = CAPTION_TRANSLATION_LANGUAGES.map(({ code }) => code).filter((code) => code !== spoken)
  const wishes = [inputs.saved, inputs.uiLanguage, 'en'].map(normalizeCaptionLanguage)
  return wishes.find((code) => code && offered.includes(code)) ?? offered[0] ?? 'es'
}
