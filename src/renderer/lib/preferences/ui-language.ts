/** The account's side of the UI language. It is outside `lib/i18n`, which must not import the cloud client. */

import { isUiLanguage, type UiLanguage, type UiLanguageChoice } from '@renderer/lib/i18n/languages'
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
import { isRecord } from '@shared/json'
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

/** A pick that the account did not get still counts, unless another computer has changed the account since. */
async function readAccountChoice(): Promise<SavedUiLanguage> {
  const saved = await fetchSavedUiLanguage()
  const unsent = readUnsent()
  if (!unsent || saved.status === 'unavailable') return saved
  if (toKnown(saved.uiLanguage) !== unsent.before) {
    localStore.remove(unsentKey())
    return saved
  }
  const outcome = await sendToAccount(unsent)
  return outcome === 'saved' ? { status: 'saved', uiLanguage: toKnown(unsent.choice) } : { status: 'unavailable' }
}

function applySavedUiLanguage(saved: SavedUiLanguage): void {
  if (saved.status === 'saved') setAccountUiLanguage(saved.uiLanguage)
}

/**
 * A pick in Settings: for every window, for this computer and for the account.
 * Returns `local-only` when the account did not take it; rejects when this computer did not.
 */
export async function chooseUiLanguage(choice: UiLanguageChoice): Promise<'saved' | 'local-only'> {
  const before = languageStore.getState().account
  await setUiLanguageChoice(choice)
  if (!languageStore.getState().accountUserId) return 'saved'
  return sendToAccount({ before, ...readUnsent(), choice })
}

interface UnsentPick {
  choice: string
  /** What the account had. */
  before: string | null
}

const unsentKey = () => namespacedCacheKey('ui-language', 'unsent')

function readUnsent(): UnsentPick | null {
  const stored = localStore.readJson(unsentKey())
  if (!isRecord(stored) || typeof stored.choice !== 'string') return null
  return { choice: stored.choice, before: toKnown(stored.before) }
}

async function sendToAccount(pick: UnsentPick): Promise<'saved' | 'local-only'> {
  const key = unsentKey()
  localStore.writeJson(key, pick)
  const outcome = await saveUiLanguagePreference(pick.choice)
  // There may be a newer pick by now.
  if (outcome === 'saved' && readUnsent()?.choice === pick.choice) localStore.remove(key)
  return outcome
}

/** The account may follow the system, or have a language from another version. */
function toKnown(language: unknown): UiLanguage | null {
  return isUiLanguage(language) ? language : null
}
