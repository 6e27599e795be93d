import type { Store } from '@cloud/store/store'
import { parseRecord } from '@cloud/store/stored-json'
import type { ClientEvent } from '@shared/cloud/events'
import { DAY } from '@shared/time/durations'

const KEPT_FOR_MS = 30 * DAY

export function recordClientEvent(store: Store, userId: string, event: ClientEvent, client: string | null): void {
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
