/** The account's side of the UI language. It is outside `lib/i18n`, which must not import the cloud client. */

import type { UiLanguageChoice } from '@renderer/lib/i18n/languages'
import {
  getUiLanguageChoiceCount,
  initUiLanguage,
  languageStore,
  setAccountUiLanguage,
  setUiLanguageAccountUser,
  setUiLanguageChoice,
} from '@renderer/lib/i18n/runtime'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useEffect } from 'react'
import { fetchSavedUiLanguage, type SavedUiLanguage, saveUiLanguagePreference } from './ui-language-requests'

/**
 * Applies the language saved on the account of whoever signs in, unless they pick one before it arrives. `undefined`
 * means that nobody knows yet who is signed in: the language of the last start then stays.
 */
export function useUiLanguageSetup(userId: string | null | undefined): void {
  useEffect(() => {
    void initUiLanguage()
    if (userId === undefined) return
    setUiLanguageAccountUser(userId)
    if (!userId) return

    let isCurrent = true
    const choiceCount = getUiLanguageChoiceCount()
    void readAccountChoice().then((saved) => {
      if (isCurrent && getUiLanguageChoiceCount() === choiceCount) applySavedUiLanguage(saved)
    })
    return () => {
      isCurrent = false
    }
  }, [userId])
}

/** A pick that the account did not get is newer than what it has. */
async function readAccountChoice(): Promise<SavedUiLanguage> {
  const unsent = localStore.read(unsentKey())
  if (unsent && (await sendToAccount(unsent)) === 'local-only') return { status: 'unavailable' }
  return fetchSavedUiLanguage()
}

export function applySavedUiLanguage(saved: SavedUiLanguage): void {
  if (saved.status === 'saved') setAccountUiLanguage(saved.uiLanguage)
}

/**
 * A pick in Settings: for every window, for this computer and for the account.
 * Returns `local-only` when the account did not take it; rejects when this computer did not.
 */
export async function chooseUiLanguage(choice: UiLanguageChoice): Promise<'saved' | 'local-only'> {
  await setUiLanguageChoice(choice)
  return languageStore.getState().accountUserId ? sendToAccount(choice) : 'saved'
}

const unsentKey = () => namespacedCacheKey('ui-language', 'unsent')

async function sendToAccount(choice: string): Promise<'saved' | 'local-only'> {
  const key = unsentKey()
  localStore.write(key, choice)
  const outcome = await saveUiLanguagePreference(choice)
  // There may be a newer pick by now.
  if (outcome === 'saved' && localStore.read(key) === choice) localStore.remove(key)
  return outcome
}
