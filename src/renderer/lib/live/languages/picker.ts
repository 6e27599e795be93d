/*
 * Turns table rows into what a language picker shows, with names in the interface language. The
 * groups judge a row by the table alone, so an account's extra languages appear as live only if
 * `withExtraLiveLanguages` has been applied to the table. The view of a single code can instead be
 * given those codes as `providerCodes`. Both use the same test for live and the same naming, so
 * they agree on a row unless such codes are passed.
 */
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
  /**
   * Empty for automatic detection, which needs no heading.
   */
  label: string
  options: { value: string; label: string }[]
}

interface LiveLanguageView {
  code: string
  name: string
  canStartLive: boolean
  /** A live recording never asks for the high-accuracy model. */
  highAccuracy: false
}

function liveGroupLabels(uiLanguage: UiLanguage): { live: string; recordOnly: string } {
  const { t } = createTranslator(liveLanguageWords, uiLanguage)
  return { live: t('liveGroupLive'), recordOnly: t('liveGroupRecordOnly') }
}

/** Automatic detection, the live languages, and those that can only be recorded. */
export function liveLanguageGroups(
  table: LiveLanguageTable = LIVE_LANGUAGES,
  uiLanguage: UiLanguage = getEffectiveUiLanguage(),
): LiveLanguageGroup[] {
  const labels = liveGroupLabels(uiLanguage)
  const toOption = (row: LiveLanguage) => ({ value: row.code, label: nameOf(row, uiLanguage) })
  // `isLive` is wrapped in an arrow function because `filter` would otherwise pass the index as
  // `providerCodes`. Groups without options are dropped at the end.
  return [
    { label: '', options: [toOption(AUTO_LANGUAGE)] },
    { label: labels.live, options: table.filter((row) => isLive(row)).map(toOption) },
    { label: labels.recordOnly, options: table.filter((row) => !isLive(row)).map(toOption) },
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
  return {
    code: row.code,
    name: nameOf(row, uiLanguage),
    canStartLive: isLive(row, providerCodes),
    highAccuracy: false,
  }
}

function isLive({ code, live }: LiveLanguage, providerCodes = NO_LIVE_SONIOX): boolean {
  return live !== 'none' || providerCodes.has(code)
}

function nameOf(row: LiveLanguage, uiLanguage: UiLanguage): string {
  // Compared by identity, so a copy of `AUTO_LANGUAGE` would be named like an ordinary language.
  if (row === AUTO_LANGUAGE) return createTranslator(liveLanguageWords, uiLanguage).t('autoDetect')
  return languageName(row.code, row.name, 'title', uiLanguage)
}
