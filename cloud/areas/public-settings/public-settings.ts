/*
 * Stores, for each key, who a switch is on for, and answers whether it is on for a given role.
 */
import type { Store } from '@cloud/store/store'
import type { UserRole } from '@shared/cloud/account'

export type Audience = 'off' | 'staff' | 'everyone'

/** A switch that nobody has set is off. */
export function isSettingOnFor(store: Store, key: string, role: UserRole): boolean {
  const audience = store.get<{ audience: Audience }>(
    'SELECT audience FROM public_settings WHERE key = ?',
    key,
  )?.audience
  // 'staff' means every role except 'user'. A missing row gives undefined, which matches neither
  // case.
  return audience === 'everyone' || (audience === 'staff' && role !== 'user')
}

export function setPublicSetting(store: Store, key: string, audience: Audience): void {
  store.run('INSERT OR REPLACE INTO public_settings (key, audience) VALUES (?, ?)', key, audience)
}
