import { createTranslator, getEffectiveUiLanguage, languageName, type UiLanguage } from '@renderer/lib/i18n'
import {
  AUTO_LANGUAGE,
  findLiveLanguage,
  LIVE_LANGUAGES,
  type LiveLanguage,
  type LiveLanguageTable,
} from '@shared/text/live-languages'
import { NO_LIVE_SONIOX } from './extras'
import { liveLanguageWords } from './words'

export interface LiveLanguageGroup {
  label: string
  options: { value: string; label: string }[]
}

interface LiveLanguageView {
  code: string
  name: string
  canStartLive: boolean
}

/** Automatic detection, the live languages, and those that can only be recorded. */
export function liveLanguageGroups(
  table: LiveLanguageTable = LIVE_LANGUAGES,
  uiLanguage: UiLanguage = getEffectiveUiLanguage(),
): LiveLanguageGroup[] {
  const { t } = createTranslator(liveLanguageWords, uiLanguage)
  const toOption = (row: LiveLanguage) => ({ value: row.code, label: nameOf(row, uiLanguage) })
  return [
    { label: '', options: [toOption(AUTO_LANGUAGE)] },
    { label: t('liveGroupLive'), options: table.filter((row) => isLive(row)).map(toOption) },
    { label: t('liveGroupRecordOnly'), options: table.filter((row) => !isLive(row)).map(toOption) },
  ].filter(({ options }) => options.length > 0)
}

/** A code that the table lacks is shown as automatic detection. */
export function liveLanguageView(
  code: string,
  table: LiveLanguageTable = LIVE_LANGUAGES,
  uiLanguage: UiLanguage = getEffectiveUiLanguage(),
  providerCodes = NO_LIVE_SONIOX,
): LiveLanguageView {
  const row = findLiveLanguage(code, table) ?? AUTO_LANGUAGE
  return { code: row.code, name: nameOf(row, uiLanguage), canStartLive: isLive(row, providerCodes) }
}

function isLive({ code, live }: LiveLanguage, providerCodes = NO_LIVE_SONIOX): boolean {
  return live !== 'none' || providerCodes.has(code)
}

function nameOf(row: LiveLanguage, uiLanguage: UiLanguage): string {
  if (row === AUTO_LANGUAGE) return createTranslator(liveLanguageWords, uiLanguage).t('autoDetect')
  return languageName(row.code, row.name, 'title', uiLanguage)
}
