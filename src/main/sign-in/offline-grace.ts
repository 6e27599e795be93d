/** How long somebody may stay signed in while the cloud service cannot be reached. */
import type { OfflineAuthState } from '@bridge/namespaces/auth'
import { getLastOnlineAt } from '@main/cloud/last-online'
import { getWholeNumberSetting } from '@main/database/settings'
import { DAY } from '@shared/time/durations'
import { getCachedToken } from './token-cache'

const DEFAULT_GRACE_DAYS = 7

export async function getOfflineAuthState(now = Date.now()): Promise<OfflineAuthState> {
  const lastOnlineAt = getLastOnlineAt()
  const graceDays = getWholeNumberSetting('offline_auth_grace_days') ?? DEFAULT_GRACE_DAYS
  if (lastOnlineAt === null) {
    return { mayUseGrace: false, daysRemaining: 0, graceExpiresAt: null, lastOnlineAt, graceDays }
  }
  const graceExpiresAt = lastOnlineAt + graceDays * DAY
  const mayUseGrace = graceExpiresAt > now && (await getCachedToken(now)) !== null
  return {
    mayUseGrace,
    daysRemaining: Math.floor((graceExpiresAt - now) / DAY),
    graceExpiresAt,
    lastOnlineAt,
    graceDays,
  }
}
