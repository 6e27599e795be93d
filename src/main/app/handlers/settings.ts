import { settings } from '@bridge/namespaces/settings'
import { LAST_ONLINE_KEY } from '@main/cloud/last-online'
import { DB_RECOVERY_NOTICE_KEY } from '@main/database/recovery/notice'
import { getAllSettings } from '@main/database/settings'
import { serve } from '@main/serve'
import { changeSetting } from '@main/settings'
import { CACHED_TOKEN_EXPIRY_KEY, CACHED_TOKEN_KEY } from '@main/sign-in/token-cache'
import type { SettingKey } from '@shared/settings'
import * as z from 'zod'
import { setOpenAtLogin } from '../registration'

/** Pages neither read nor write these: with them a page could take the token, extend the offline grace or delete files. */
const PRIVATE_KEYS = new Set<string>([
  CACHED_TOKEN_KEY,
  CACHED_TOKEN_EXPIRY_KEY,
  LAST_ONLINE_KEY,
  DB_RECOVERY_NOTICE_KEY,
  'offline_models_dir',
  'offline_models_dir_cleanup',
])

/** The table of keys exists only as types, so a key that is not in it is stored all the same. */
const pageKey = z
  .string()
  .min(1)
  .refine((key) => !PRIVATE_KEYS.has(key), { error: ({ input }) => `The setting ${input} belongs to the main process` })
  .transform((key) => key as SettingKey)

export function serveSettings(): void {
  serve(settings, {
    getAll: () => Object.fromEntries(Object.entries(getAllSettings()).filter(([key]) => !PRIVATE_KEYS.has(key))),
    set: { args: [pageKey, z.string()], run: (_, key, value) => changeSetting(key, value) },
    applyStartup: { args: [z.boolean()], run: (_, openAtLogin) => setOpenAtLogin(openAtLogin) },
  })
}
