import { userRouter } from '@cloud/areas/account/user-router'
import type { PublicSettingReply } from '@shared/cloud/public-settings'
import { isSettingOnFor } from './public-settings'

export const publicSettingRoutes = userRouter().get('/settings/public/:key', (c) => {
  const key = c.req.param('key')
  return c.json<PublicSettingReply>({ key, value: isSettingOnFor(c.var.store, key, c.var.user.role) })
})
