import { fetchWithAuth } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AiConsentDecision } from '@shared/cloud/account'

export async function reportAiConsent(status: AiConsentDecision): Promise<void> {
  await fetchWithAuth(apiPath`/profiles/me/ai-consent`, { method: 'PUT', body: JSON.stringify({ status }) })
}
