/** How long somebody may stay signed in while the cloud service cannot be reached. */
import type { OfflineAuthState } from '@bridge/namespaces/auth'
import { getSetting, setSetting } from '@main/database/settings'
import { DAY } from '@shared/time/durations'
import { getCachedToken } from './token-cache'

export const LAST_ONLINE_KEY = 'last_online_at'

const DEFAULT_GRACE_DAYS = 7

/** Only for a health ping that reached the service. */
export function touchLastOnline(now = Date.now()): void {
  setSetting(LAST_ONLINE_KEY, String(now))
}

export function getLastOnlineAt(): number | null {
  return readWholeNumber(LAST_ONLINE_KEY) || null
}

export async function getOfflineAuthState(now = Date.now()): Promise<OfflineAuthState> {
  const lastOnlineAt = getLastOnlineAt()
  const graceDays = readWholeNumber('offline_auth_grace_days') ?? DEFAULT_GRACE_DAYS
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

function readWholeNumber(key: string): number | null {
  const text = getSetting(key)
  return text && /^\d{1,15}$/.test(text) ? Number(text) : null
}
