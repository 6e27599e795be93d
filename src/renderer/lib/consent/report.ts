import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import { reportAiConsent } from './requests'
import { getAIConsentState } from './state'

const REPORTED_SETTING = 'ai_data_sharing_consent_reported'

/** Tells the account of the decision, once per user and decision. True when the service has it. */
export async function syncAIConsentToServer(userId = getCurrentUserId()): Promise<boolean> {
  const { status, at } = await getAIConsentState(true)
  if (status === 'unknown' || !userId || userId !== getCurrentUserId()) return false

  const marker = [userId, status, at ?? ''].join(':')
  try {
    if ((await readDesktopSettings())[REPORTED_SETTING] === marker) return true
    if (userId !== getCurrentUserId()) return false
    await reportAiConsent(status)
    await setDesktopSetting(REPORTED_SETTING, marker)
    return true
  } catch (error) {
    console.warn('[AIConsent] Could not report the AI consent to the server; will retry:', error)
    return false
  }
}
