import { AI_CONSENT_VERSION, type AiConsentDecision } from '@shared/cloud/account'
import type { UserId } from '@shared/ids'
import { readSetting } from './settings'
import type { Db } from './statements'

/** What the person has decided about cloud AI. Null when they have not, or agreed to an older text. */
export function readAiConsent(db: Db, userId: UserId): AiConsentDecision | null {
  if (readSetting(db, 'ai_data_sharing_consent_user') !== userId) return null
  const decision = readSetting(db, 'ai_data_sharing_consent')
  if (decision === 'denied') return decision
  const isCurrent = Number(readSetting(db, 'ai_data_sharing_consent_version')) >= AI_CONSENT_VERSION
  return decision === 'granted' && isCurrent ? decision : null
}
