/** The languages of the automatic engine's model, by the codes that whisper has for them. */
import { getShell } from '@main/shell'
import { getMainStringsLocale } from '@main/strings'
import { engineLanguage } from '@node/speech/language'
import { type AutoEngineTier, autoEngineModelIds } from '@shared/models/auto-engine'
import type { OfflineModelManifest } from '@shared/models/catalogue'

/** As the model writes them. */
const LANGUAGE_NAMES =
  'Chinese English Cantonese Arabic German French Spanish Portuguese Indonesian Italian Korean Russian Thai Vietnamese Japanese Turkish Hindi Malay Dutch Swedish Danish Finnish Polish Czech Filipino Persian Greek Hungarian Macedonian Romanian'

const NAMES_BY_CODE = new Map(LANGUAGE_NAMES.split(' ').map((name) => [engineLanguage(name), name]))

/** Which languages go to the automatic engine. Whisper gets all others. */
export type AutoRoutes = Record<AutoEngineTier, readonly string[]>

/** Whisper is the better one at Polish. */
const AUTO_LANGUAGES = [...NAMES_BY_CODE.keys()].filter((code) => code !== 'pl')

export const DEFAULT_AUTO_ROUTES: AutoRoutes = { '0.6b': AUTO_LANGUAGES, '1.7b': AUTO_LANGUAGES }

/** The catalogue can take a language away from the engine without a new version of the application. */
export function autoRoutesFromManifest(manifest: OfflineModelManifest | null): AutoRoutes {
  const languagesOf = (tier: AutoEngineTier) => {
    const [weights] = autoEngineModelIds(tier)
    const entry = manifest?.models.find(({ id }) => id === weights)
    return entry ? entry.languages.map(engineLanguage) : DEFAULT_AUTO_ROUTES[tier]
  }
  return { '0.6b': languagesOf('0.6b'), '1.7b': languagesOf('1.7b') }
}

export function routesToAuto(routes: AutoRoutes, tier: AutoEngineTier, language: string): boolean {
  return routes[tier].includes(language)
}

export function isKnownToModel(language: string): boolean {
  return NAMES_BY_CODE.has(language)
}

export function modelLanguageName(language: string): string | undefined {
  return NAMES_BY_CODE.get(language)
}

interface QwenAsrOutput {
  /** Null when the model named none that it knows. */
  language: string | null
  languageName: string | null
  text: string
}

/** The model writes the language before a marker, and the transcript after it. */
export function parseQwenAsrOutput(raw: string): QwenAsrOutput {
  const marker = '<asr_text>'
  const at = raw.indexOf(marker)
  if (at === -1) return { language: null, languageName: null, text: raw.trim() }
  const languageName = raw
    .slice(0, at)
    .trim()
    .replace(/^language\s*/i, '')
  const code = engineLanguage(languageName)
  return {
    language: isKnownToModel(code) ? code : null,
    languageName: languageName || null,
    text: raw.slice(at + marker.length).trim(),
  }
}

interface LanguageContext {
  uiLanguage?: string
  systemLocale?: string
  preferredLanguages?: string[]
}

/** Spoken, Hindi and Urdu are hard to tell apart, and whisper often calls Urdu what a person in India says in Hindi. */
export function decideHindiOverUrdu(context: LanguageContext): { rerunAsHindi: boolean; reason: string } {
  const tags = [context.uiLanguage, context.systemLocale, ...(context.preferredLanguages ?? [])]
    .filter((tag) => tag !== undefined)
    .map(parseTag)
  const countries = tags.map(({ region }) => region)
  const speaks = (language: string) => tags.some((tag) => tag.language === language)
  const decide = (rerunAsHindi: boolean, reason: string) => ({ rerunAsHindi, reason })

  if (speaks('ur')) return decide(false, 'urdu language on this machine')
  if (countries.includes('PK')) return decide(false, 'region Pakistan')
  if (context.uiLanguage && parseTag(context.uiLanguage).language === 'hi') return decide(true, 'app language Hindi')
  if (speaks('hi')) return decide(true, 'hindi language on this machine')
  if (countries.includes('IN')) return decide(true, 'region India')
  return decide(false, 'no hindi signal')
}

export function readLanguageContext(): LanguageContext {
  const { app } = getShell()
  return {
    uiLanguage: getMainStringsLocale(),
    systemLocale: app.getLocale(),
    preferredLanguages: app.getPreferredLanguages(),
  }
}

function parseTag(tag: string): { language: string; region?: string } {
  const [language = '', ...rest] = tag.split(/[-_]/)
  // A script, as in "hi-Deva-IN", has four letters.
  return { language: language.toLowerCase(), region: rest.find((part) => /^[a-z]{2}$/i.test(part))?.toUpperCase() }
}
