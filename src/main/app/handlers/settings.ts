import { settings } from '@bridge/namespaces/settings'
import { LAST_ONLINE_KEY } from '@main/cloud/last-online'
import { DB_RECOVERY_NOTICE_KEY } from '@main/database/recovery/notice'
import { getAllSettings } from '@main/database/settings'
import { serve } from '@main/serve'
import { changeSetting } from '@main/settings'
import { CACHED_TOKEN_EXPIRY_KEY, CACHED_TOKEN_KEY } from '@main/sign-in/token-cache'
import { AppError } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import { setOpenAtLogin } from '../registration'

/** Pages neither read nor write these: with them a page could take the token or extend the offline grace. */
const PRIVATE_KEYS = new Set([CACHED_TOKEN_KEY, CACHED_TOKEN_EXPIRY_KEY, LAST_ONLINE_KEY, DB_RECOVERY_NOTICE_KEY])

export function serveSettings(): void {
  serve(settings, {
    getAll: () => Object.fromEntries(Object.entries(getAllSettings()).filter(([key]) => !PRIVATE_KEYS.has(key))),
    set: (_caller, key, value) => {
      if (!isNonEmptyText(key) || typeof value !== 'string')
        throw new AppError('BAD_INPUT', 'key and value must be texts')
      if (PRIVATE_KEYS.has(key)) throw new AppError('BAD_INPUT', `The setting ${key} belongs to the main process`)
      changeSetting(key, value)
    },
    applyStartup: (_caller, openAtLogin) => setOpenAtLogin(openAtLogin === true),
  })
}
