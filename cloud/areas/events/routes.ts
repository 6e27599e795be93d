import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import type { ClientEvent } from '@shared/cloud/events'
import * as z from 'zod'
import { recordClientEvent } from './client-events'

export const eventRoutes = userRouter()
  .post('/events', async (c) => {
    const event: ClientEvent = await readBody(c, {
      name: text(100, 1),
      properties: z.record(z.string(), z.unknown()).optional(),
    })
    recordClientEvent(c.var.store, c.var.user.id, event, c.req.header('X-Quorvel-Client') ?? null)
    return c.json({ success: true })
  })
  .post('/observability/backup-backstop-fired', async (c) => {
    const properties = await readBody(c, {
      backupId: text(100, 1),
      mediaId: text(100).nullish(),
      ageMs: z.number(),
      reason: text(100),
    })
    const event = { name: 'backup_backstop_fired', properties }
    recordClientEvent(c.var.store, c.var.user.id, event, c.req.header('X-Quorvel-Client') ?? null)
    return c.json({ success: true })
  })
