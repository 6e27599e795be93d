import { getWholeNumberSetting, setSetting } from '@main/database/settings'

export const LAST_ONLINE_KEY = 'last_online_at'

/** Only for a health ping that reached the service. */
export function touchLastOnline(now = Date.now()): void {
  setSetting(LAST_ONLINE_KEY, `${now}`)
}

export function getLastOnlineAt(): number | null {
  return getWholeNumberSetting(LAST_ONLINE_KEY) || null
}
