import { userRouter } from '@cloud/areas/account/user-router'
import type { SupportUnreadReply } from '@shared/cloud/support'
import { countUnreadReplies } from './tickets'

export const supportRoutes = userRouter().get('/support/unread-count', (c) =>
  c.json<SupportUnreadReply>({ count: countUnreadReplies(c.var.store, c.var.user.id) }),
)
