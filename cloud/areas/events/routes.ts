import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import type { ClientEvent } from '@shared/cloud/events'
import * as z from 'zod'
import { recordClientEvent } from './client-events'

export const eventRoutes = userRouter().post('/events', async (c) => {
  const event: ClientEvent = await readBody(c, {
    name: text(100, 1),
    properties: z.record(z.string(), z.unknown()).optional(),
  })
  recordClientEvent(c.var.store, c.var.user.id, event, c.req.header('X-Quorvel-Client') ?? null)
  return c.json({ success: true })
})
