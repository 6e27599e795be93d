/** In which languages a recording can be read, and from where each text comes. */
import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { getQwen3TargetLanguageCode, getQwen3TargetLanguageLabel } from '@renderer/components/language/languages'
import type { TranslatedTurn, TranslationStatus, TurnTranslationSummary } from '@shared/cloud/translations'

export interface LanguageTab {
  key: string
  kind: 'original' | 'cloud' | 'local' | 'saved'
  language: string | null
  /** Of a translation in the cloud. */
  status?: TranslationStatus
}

interface SavedTranslationFacts {
  translatedTo: string | null
  /** In which the recording was spoken. */
  language: string | null
  originalText: string | null
}

export interface LanguageTabsInput {
  sourceLanguage: string | null
  cloud: readonly TurnTranslationSummary[]
  local: readonly Pick<LocalTranslation, 'language' | 'updatedAt'>[]
  saved: { language: string | null } | null
}

export interface ActiveLanguage {
  key: string
  language: string | null
}

export const ORIGINAL_TAB = 'original'
const SAVED_TAB = 'saved'
export const cloudTabKey = (language: string) => `cloud:${language}`
export const localTabKey = (language: string) => `local:${language}`

/** Whether the transcript itself came with a translation. */
export function hasSavedTranslation({ translatedTo, language, originalText }: SavedTranslationFacts): boolean {
  const [target, source] = [translatedTo?.trim(), language?.trim()]
  return Boolean((target && (!source || !isSameLanguage(target, source))) || originalText)
}

/** A code that is known, also of a language that is given by its English name. */
export function savedTranslationLanguage(
  translatedTo: string | null | undefined,
  sessionLanguage: string | null | undefined,
): string | null {
  for (const given of [translatedTo, sessionLanguage]) {
    const value = given?.trim()
    if (!value) continue
    const code = value.toLowerCase().replace('-', '_')
    const known = [code, baseOf(code)].find(getQwen3TargetLanguageLabel) ?? getQwen3TargetLanguageCode(value)
    if (known) return known
  }
  return null
}

/** One for each language. Of two translations into one language the newer is shown, and one that is still being made. */
export function languageTabs({ sourceLanguage, cloud, local, saved }: LanguageTabsInput): LanguageTab[] {
  const source = savedTranslationLanguage(sourceLanguage, null) ?? (sourceLanguage?.trim() || null)
  const isSource = (language: string) => source !== null && isSameLanguage(language, source)
  const localByLanguage = new Map<string, (typeof local)[number]>()
  for (const entry of local) {
    const language = entry.language.trim()
    if (language && !isSource(language) && !localByLanguage.has(language)) localByLanguage.set(language, entry)
  }

  const tabs: LanguageTab[] = [{ key: ORIGINAL_TAB, kind: 'original', language: source }]
  const isCovered = (language: string) =>
    tabs.some((tab) => tab.kind !== 'original' && tab.language !== null && isSameLanguage(tab.language, language))

  for (const translation of cloud) {
    const { language, status, updatedAt } = translation
    if (!language || isSource(language) || isCovered(language)) continue
    const hasNewerLocal = [...localByLanguage].some(
      ([code, entry]) => isSameLanguage(code, language) && entry.updatedAt >= Date.parse(updatedAt),
    )
    if (isInProgress(translation) || !hasNewerLocal) {
      tabs.push({ key: cloudTabKey(language), kind: 'cloud', language, status })
    }
  }
  for (const language of localByLanguage.keys()) {
    if (!isCovered(language)) tabs.push({ key: localTabKey(language), kind: 'local', language })
  }
  if (saved && !(saved.language && isCovered(saved.language))) {
    tabs.push({ key: SAVED_TAB, kind: 'saved', language: saved.language })
  }
  return tabs
}

/** A language stays shown when its text moves to another kind of tab. */
export function resolveActiveTab(tabs: readonly LanguageTab[], active: string, activeLanguage: string | null) {
  const inSameLanguage = ({ kind, language }: LanguageTab) =>
    kind !== 'original' && language !== null && activeLanguage !== null && isSameLanguage(language, activeLanguage)
  return tabs.find(({ key }) => key === active) ?? tabs.find(inSameLanguage) ?? (tabs[0] as LanguageTab)
}

/** Only a finished translation is at 100. */
export function percentDone({ status, doneTurns, totalTurns }: TurnTranslationSummary): number {
  if (status === 'ready') return 100
  return totalTurns > 0 ? Math.min(99, Math.floor((100 * doneTurns) / totalTurns)) : 0
}

export function isInProgress({ status }: Pick<TurnTranslationSummary, 'status'>): boolean {
  return status === 'queued' || status === 'running'
}

/** As far as the text has no gap. */
export function landedTurns(turns: readonly TranslatedTurn[] | null | undefined): TranslatedTurn[] {
  const gap = turns?.findIndex(({ text }) => !text) ?? 0
  return turns?.slice(0, gap < 0 ? turns.length : gap) ?? []
}

/** Also of two forms of one, such as British and American English, of which only one gets a tab. */
export function isSameLanguage(one: string, other: string): boolean {
  return baseOf(one) === baseOf(other)
}

function baseOf(language: string): string {
  return language
    .trim()
    .toLowerCase()
    .replace(/[-_].*/, '')
}
