import { userRouter } from '@cloud/areas/account/user-router'
import { readCount } from '@cloud/http/input'
import { getUserStats } from './stats'

export const statsRoutes = userRouter().get('/user/stats', (c) =>
  c.json(getUserStats(c.var.store, c.var.user.id, readCount(c, 'days') ?? 7)),
)
