import { optional, readBody, record, text } from '@cloud/http/input'
import { userRouter } from '@cloud/http/router'
import type { ClientEvent } from '@shared/cloud/events'
import { recordClientEvent } from './client-events'

export const eventRoutes = userRouter().post('/events', async (c) => {
  const event = await readBody<ClientEvent>(c, { name: text(100, 1), properties: optional(record) })
  recordClientEvent(c.var.store, c.var.user.id, event, c.req.header('X-Quorvel-Client') ?? null)
  return c.json({ success: true })
})
