import { fetchWithAuthRaw, READ_TIMEOUT_MS, readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { UiLanguagePreference } from '@shared/cloud/preferences'

const UI_LANGUAGE_PREFERENCE_PATH = apiPath`/preferences/ui-language`

export type SavedUiLanguage = ({ status: 'saved' } & UiLanguagePreference) | { status: 'unavailable' }

/** Never rejects. */
export async function fetchSavedUiLanguage(): Promise<SavedUiLanguage> {
  const reply = await readJsonWithLimit<{ uiLanguage?: unknown }>(UI_LANGUAGE_PREFERENCE_PATH).catch(() => null)
  const uiLanguage = reply?.uiLanguage
  return uiLanguage === null || typeof uiLanguage === 'string'
    ? { status: 'saved', uiLanguage }
    : { status: 'unavailable' }
}

/** Takes a language code or `auto`. Never rejects. */
export async function saveUiLanguagePreference(choice: string): Promise<'saved' | 'local-only'> {
  const preference: UiLanguagePreference = { uiLanguage: choice === 'auto' ? null : choice }
  const request = { method: 'PUT', body: JSON.stringify(preference), signal: AbortSignal.timeout(READ_TIMEOUT_MS) }
  const reply = await fetchWithAuthRaw(UI_LANGUAGE_PREFERENCE_PATH, request).catch(() => null)
  return reply?.ok ? 'saved' : 'local-only'
}
