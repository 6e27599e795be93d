/** The spoken language of the next recording. */

import { profileQuery } from '@renderer/lib/account/profile'
import { desktop } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage } from '@renderer/lib/i18n'
import { getLiveLanguages } from '@renderer/lib/live/languages/queries'
import { readLastLiveLanguage, suggestLiveLanguage } from '@renderer/lib/live/languages/suggestion'
import { queryClient } from '@renderer/lib/query-client'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { getDesktopSetting, loadDesktopSettings } from '@renderer/lib/settings'
import { AUTO_LANGUAGE, toLiveLanguageCode } from '@shared/text/live-languages'
import { SECOND } from '@shared/time/durations'
import { answerWithin } from '@shared/time/time-limit'
import { create } from 'zustand'

const LOOKUP_LIMIT_MS = 3 * SECOND

export const useLiveLanguageStore = create(() => ({ language: AUTO_LANGUAGE.code, isPicked: false }))

/** Only during a visit to the Record page. */
let suggesting: Promise<void> | undefined

export function pickLiveLanguage(language: string): void {
  useLiveLanguageStore.setState({ language, isPicked: true })
}

/** Each visit to the Record page begins with a suggestion. A pick made meanwhile wins over it. */
export function suggestInitialLiveLanguage(): void {
  useLiveLanguageStore.setState({ isPicked: false })
  suggesting = suggest()
}

/** A meeting that begins on another page, where nobody sees the pick, gets a suggestion of its own. */
export function forgetPickedLanguage(): void {
  useLiveLanguageStore.setState({ isPicked: false })
  suggesting = undefined
}

/** A start by the shortcut comes before the suggestion, and waits for it. */
export async function settleLiveLanguage(): Promise<string> {
  if (!useLiveLanguageStore.getState().isPicked) await (suggesting ?? suggest())
  return useLiveLanguageStore.getState().language
}

async function suggest(): Promise<void> {
  const language = await findInitialLanguage()
  if (!useLiveLanguageStore.getState().isPicked) useLiveLanguageStore.setState({ language })
}

async function findInitialLanguage(): Promise<string> {
  await loadDesktopSettings()
  const storedDefault = toLiveLanguageCode(getDesktopSetting('default_language'), getLiveLanguages())
  if (storedDefault !== AUTO_LANGUAGE.code) return storedDefault

  const [account, system] = await Promise.all([
    answerWithin(queryClient.ensureQueryData(profileQuery), LOOKUP_LIMIT_MS),
    answerWithin(desktop.app.getSystemLanguages(), LOOKUP_LIMIT_MS),
  ])
  const hints = {
    lastLiveLanguage: readLastLiveLanguage(),
    uiLanguage: getEffectiveUiLanguage(),
    profileLanguage: account?.profile.preferred_language,
    usualLanguage: account?.profile.usual_language,
    systemLocale: system?.locale,
    systemLanguages: system?.preferred,
    navigatorLanguage: navigator.language,
  }
  return suggestLiveLanguage(hints, getLiveLanguages())
}

onSignOutCleanup(() => {
  forgetPickedLanguage()
  useLiveLanguageStore.setState(useLiveLanguageStore.getInitialState())
})
