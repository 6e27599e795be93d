import { reportAiConsent } from '../cloud/account'
import { desktop } from '../desktop'
import { getCurrentUserId } from '../session/current-user'
import { getAIConsentState } from './state'

const REPORTED_SETTING = 'ai_data_sharing_consent_reported'

/** Tells the account of the decision, once per user and decision. True when the service has it. */
export async function syncAIConsentToServer(userId = getCurrentUserId()): Promise<boolean> {
  const { status, at } = await getAIConsentState(true)
  if (status === 'unknown' || !userId) return false

  const marker = [userId, status, at ?? ''].join(':')
  try {
    if ((await desktop.settings.getAll())[REPORTED_SETTING] === marker) return true
    await reportAiConsent(status)
    await desktop.settings.set(REPORTED_SETTING, marker)
    return true
  } catch (error) {
    console.warn('[AIConsent] Could not report the AI consent to the server; will retry:', error)
    return false
  }
}
