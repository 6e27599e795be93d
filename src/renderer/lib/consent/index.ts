import type { AiConsentDecision } from '@shared/cloud/account'
import { syncAIConsentToServer } from './report'
import { type AIConsentStatus, getAIConsentState, storeDecision } from './state'

export {
  getAIConsentState,
  getCachedAIConsentStatus,
  resetAIConsent,
  restoreAIConsent,
  subscribeAIConsent,
} from './state'

declare global {
  interface WindowEventMap {
    'ai-consent-open': CustomEvent<{ reason: string | null; currentStatus: AIConsentStatus }>
    'ai-consent-result': CustomEvent<{ granted: boolean }>
  }
}

/** Rejects when the decision could not be stored. */
export async function setAIConsent(status: AiConsentDecision): Promise<void> {
  await storeDecision(status)
  void syncAIConsentToServer()
}

/**
 * Awaited before every send to an AI of the cloud, in a window that mounts `AIConsentModal`.
 * `reason` is a sentence in the person's language that says which feature asks.
 */
export async function ensureAIConsent(reason?: string): Promise<boolean> {
  const { status } = await getAIConsentState(true)
  if (status === 'granted') return true
  return new Promise((resolve) => {
    window.addEventListener('ai-consent-result', ({ detail }) => resolve(detail.granted === true), { once: true })
    const detail = { reason: reason ?? null, currentStatus: status }
    window.dispatchEvent(new CustomEvent('ai-consent-open', { detail }))
  })
}
