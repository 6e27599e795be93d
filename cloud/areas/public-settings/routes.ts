/*
 * Tells a signed-in user whether a named switch is on for their role, and lets other code set its
 * audience. The reply holds only the yes or no, not the audience behind it.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import type { Store } from '@cloud/store/store'
import type { UserRole } from '@shared/cloud/account'
import type { PublicSettingReply } from '@shared/cloud/public-settings'

export type Audience = 'off' | 'staff' | 'everyone'

export const publicSettingRoutes = userRouter().get('/settings/public/:key', (c) => {
  const key = c.req.param('key')
  // A key that was never set answers false, not 404.
  return c.json<PublicSettingReply>({ key, value: isSettingOnFor(c.var.store, key, c.var.user.role) })
})

/** A switch that nobody has set is off. */
function isSettingOnFor(store: Store, key: string, role: UserRole): boolean {
  const audience = store.get<{ audience: Audience }>(
    'SELECT audience FROM public_settings WHERE key = ?',
    key,
  )?.audience
  return audience === 'everyone' || (audience === 'staff' && role !== 'user')
}

/**
 * Setting a key again replaces its earlier audience. 'off' keeps a row, which reads the same as
 * having none.
 */
export function setPublicSetting(store: Store, key: string, audience: Audience): void {
  store.run('INSERT OR REPLACE INTO public_settings (key, audience) VALUES (?, ?)', key, audience)
}
