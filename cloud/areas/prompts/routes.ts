import { userRouter } from '@cloud/areas/account/user-router'
import type { PromptsReply } from '@shared/cloud/prompts'
import { listPrompts } from './prompts'

export const promptRoutes = userRouter().get('/prompts', (c) => {
  const { category, favorites, search } = c.req.query()
  const filter = { category, search, onlyFavorites: favorites === 'true' }
  return c.json<PromptsReply>({ prompts: listPrompts(c.var.store, c.var.user.id, filter) })
})
