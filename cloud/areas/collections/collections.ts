import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { Collection, CollectionLabel } from '@shared/cloud/collections'

/** The `CollectionLabel`s of the row named `session` in the surrounding query, as JSON text. */
export const COLLECTION_LABELS_SQL = `(
  SELECT json_group_array(json_object('id', c.id, 'name', c.name, 'slug', c.slug, 'color', c.color))
  FROM collection_members AS member JOIN collections AS c ON c.id = member.collection_id
  WHERE member.session_id = session.id AND c.deleted_at IS NULL
)`

export function insertCollection(store: Store, userId: string, collection: Omit<CollectionLabel, 'id'>): string {
  const id = randomUUID()
  store.run(
    `INSERT INTO collections (id, user_id, name, slug, color, created_at)
     VALUES (:id, :userId, :name, :slug, :color, now())`,
    { ...collection, id, userId },
  )
  return id
}

export function listCollections(store: Store, userId: string, { isTrashed }: { isTrashed: boolean }): Collection[] {
  return store
    .all<Omit<Collection, 'aliases'> & { aliases_json: string }>(
      `SELECT c.id, c.name, slug, color, kind, brief, aliases_json, archived_at, c.deleted_at,
              count(session.id) AS memberCount, max(session.created_at) AS lastActivityAt
       FROM collections AS c
       LEFT JOIN collection_members AS member ON member.collection_id = c.id
       LEFT JOIN work_sessions AS session ON session.id = member.session_id AND session.deleted_at IS NULL
       WHERE c.user_id = ? AND (c.deleted_at IS NOT NULL) = ?
       GROUP BY c.id ORDER BY c.name COLLATE NOCASE`,
      userId,
      Number(isTrashed),
    )
    .map(({ aliases_json, ...row }) => ({ ...row, aliases: parseTexts(aliases_json) }))
}

export function hasCollection(store: Store, userId: string, id: string): boolean {
  return !!store.get('SELECT 1 FROM collections WHERE user_id = ? AND id = ? AND deleted_at IS NULL', userId, id)
}

/** Afterwards the session is in this collection alone, or with null in none. */
export function moveToCollection(store: Store, sessionId: string, collectionId: string | null): void {
  store.transaction(() => {
    store.run('DELETE FROM collection_members WHERE session_id = ?', sessionId)
    if (collectionId === null) return
    store.run('INSERT INTO collection_members (session_id, collection_id) VALUES (?, ?)', sessionId, collectionId)
  })
}

/** Leaves out a collection that the user does not have, or no longer has. */
export function addToCollections(store: Store, userId: string, sessionId: string, collectionIds: string[]): void {
  for (const id of collectionIds.filter((id) => hasCollection(store, userId, id))) {
    store.run('INSERT OR IGNORE INTO collection_members (session_id, collection_id) VALUES (?, ?)', sessionId, id)
  }
}
