import type { FinalizingState } from '@bridge/namespaces/tray'
import { countedMainText, getMainStrings, getMainStringsLocale, mainText, pluralLocaleOf } from '@main/strings'
import { DEFAULT_MAIN_STRINGS, type MainStrings } from '@shared/main-strings'

export interface TrayStatus {
  isDevProfile: boolean
  isRecording: boolean
  finalizing: FinalizingState
  syncFailureCount: number
}

export function computeTrayTooltip({ isDevProfile, isRecording, finalizing, syncFailureCount }: TrayStatus): string {
  const brand = isDevProfile ? 'Quorvel [DEV]' : 'Quorvel'
  if (finalizing.active) {
    const { percent } = finalizing
    const saving = mainText(percent > 0 ? 'trayTooltipFinalizingPercent' : 'trayTooltipFinalizing', { percent })
    return [brand, saving, mainText('trayTooltipSafeToClose')].join(' - ')
  }
  const failures = formatTraySyncFailureTooltip(syncFailureCount, getMainStrings(), getMainStringsLocale())
  return [`${brand} Desktop`, isRecording && mainText('trayTooltipRecording'), failures].filter(Boolean).join(' - ')
}

export function formatTraySyncFailureTooltip(
  count: number,
  strings: MainStrings = DEFAULT_MAIN_STRINGS,
  locale = 'en',
) {
  if (count <= 0) return ''
  const isOne = new Intl.PluralRules(pluralLocaleOf('traySyncFailureOne', strings, locale)).select(count) === 'one'
  return countedMainText(isOne ? 'traySyncFailureOne' : 'traySyncFailureOther', count, strings, locale)
}
