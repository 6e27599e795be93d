import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import type { Store } from '@cloud/store/store'
import { parseRecord } from '@cloud/store/stored-json'
import type { ClientEvent } from '@shared/cloud/events'
import { DAY } from '@shared/time/durations'
import * as z from 'zod'

const KEPT_FOR_MS = 30 * DAY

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

function recordClientEvent(store: Store, userId: string, event: ClientEvent, client: string | null): void {
  store.transaction(() => {
    store.run('DELETE FROM client_events WHERE received_at < ?', store.timeIn(-KEPT_FOR_MS))
    store.run(
      'INSERT INTO client_events (user_id, name, properties_json, client, received_at) VALUES (?, ?, ?, ?, now())',
      userId,
      event.name,
      JSON.stringify(event.properties ?? {}),
      client,
    )
  })
}

/** Oldest first. */
export function listClientEvents(store: Store, userId: string): ClientEvent[] {
  return store
    .all<{ name: string; properties_json: string }>('SELECT * FROM client_events WHERE user_id = ? ORDER BY id', userId)
    .map((row) => ({ name: row.name, properties: parseRecord(row.properties_json) }))
}
