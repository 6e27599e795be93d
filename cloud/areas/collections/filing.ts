/** Which recordings are in which collections, and what puts them there. */
import { notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { CollectionRule, FilingRule, MergeReply, RecordingsToFile } from '@shared/cloud/collections'
import { groupBy } from '@shared/group-by'
import { matchesRule, newTagsIn } from '@shared/recordings/filing-rules'
import { hasCollection, requireCollection } from './collections'

type AddedBy = 'hand' | 'tag' | 'rule' | 'suggestion'

/** Afterwards the session is in this collection alone, or with null in none. */
export function moveToCollection(store: Store, sessionId: string, collectionId: string | null): void {
  store.transaction(() => {
    const present = store.all<{ id: string }>(
      'SELECT collection_id AS id FROM collection_members WHERE session_id = ?',
      sessionId,
    )
    for (const { id } of present) removeMembers(store, id, [sessionId])
    if (collectionId !== null) addMembers(store, collectionId, [sessionId])
  })
}

/** Goes by collections that were chosen earlier: one may have been merged since, and one that is gone is left out. */
export function addToCollections(store: Store, userId: string, sessionId: string, collectionIds: string[]): void {
  const sql = 'SELECT merged_into AS id FROM collections WHERE id = ?'
  const present = collectionIds.map((id) => store.get<{ id: string | null }>(sql, id)?.id ?? id)
  for (const id of present.filter((id) => hasCollection(store, userId, id))) addMembers(store, id, [sessionId])
}

/** Returns how many were not in it before. */
export function addMembers(
  store: Store,
  collectionId: string,
  sessionIds: string[],
  addedBy: AddedBy = 'hand',
): number {
  const sql = 'INSERT OR IGNORE INTO collection_members (session_id, collection_id, added_by) VALUES (?, ?, ?)'
  return sessionIds.reduce((added, id) => added + store.run(sql, id, collectionId, addedBy), 0)
}

/** Returns how many were in it. After an Undo they are filed and suggested as if they had never been there. */
export function removeMembers(store: Store, collectionId: string, sessionIds: string[], isUndo = false): number {
  if (!isUndo) for (const id of sessionIds) rememberRemoval(store, collectionId, id)
  const sql = 'DELETE FROM collection_members WHERE collection_id = ? AND session_id = ?'
  return sessionIds.reduce((removed, id) => removed + store.run(sql, collectionId, id), 0)
}

/**
 * The person took the recording out of these before it arrived: it stays only where somebody has filed it by hand. A computer
 * may say so again later, when a new title has filed it there since.
 */
export function leaveCollections(store: Store, userId: string, sessionId: string, collectionIds: string[]): void {
  const sql = `
    DELETE FROM collection_members WHERE collection_id = ? AND session_id = ? AND added_by IN ('tag', 'rule')`
  for (const id of collectionIds.filter((id) => hasCollection(store, userId, id))) {
    if (rememberRemoval(store, id, sessionId)) store.run(sql, id, sessionId)
  }
}

/** Returns whether it is new. */
function rememberRemoval(store: Store, collectionId: string, sessionId: string): boolean {
  const sql = 'INSERT OR IGNORE INTO former_collections (session_id, collection_id) VALUES (?, ?)'
  return store.run(sql, sessionId, collectionId) > 0
}

/** Refuses all when one of them is unknown, so that nothing is reported as filed that is not. */
export function requireOwnSessions(store: Store, userId: string, recordings: RecordingsToFile): string[] {
  const [table, ids] =
    'mediaIds' in recordings
      ? (['media', recordings.mediaIds] as const)
      : (['transcripts', recordings.transcriptIds] as const)
  const found = findOwnSessions(store, userId, table, ids)
  const unknown = ids.filter((id) => !found.has(id))
  if (unknown.length > 0) {
    throw new Refusal(404, 'RECORDING_NOT_FOUND', 'Some of these recordings are not in the cloud', { unknown })
  }
  return [...new Set(found.values())]
}

/** Session ids by the ids that name them. What the user does not have is left out. */
export function findOwnSessions(store: Store, userId: string, table: 'media' | 'transcripts', ids: string[]) {
  const rows = store.all<{ id: string; sessionId: string }>(
    `SELECT named.id, session_id AS sessionId FROM ${table} AS named
     JOIN work_sessions AS session ON session.id = session_id
     WHERE user_id = ? AND named.id IN (SELECT value FROM json_each(?))`,
    userId,
    JSON.stringify(ids),
  )
  return new Map(rows.map(({ id, sessionId }) => [id, sessionId]))
}

/** The merged collection keeps its members in the trash, so that restoring it brings them back. */
export function mergeCollections(store: Store, userId: string, fromId: string, intoId: string): MergeReply {
  if (fromId === intoId) throw new Refusal(400, 'SAME_COLLECTION', 'A collection cannot be merged into itself')
  return store.transaction(() => {
    requireCollection(store, userId, fromId)
    requireCollection(store, userId, intoId)
    const sql = 'SELECT session_id AS id FROM collection_members WHERE collection_id = ?'
    const members = store.all<{ id: string }>(sql, fromId).map(({ id }) => id)
    const moved = addMembers(store, intoId, members)
    store.run('UPDATE collection_rules SET collection_id = ? WHERE collection_id = ?', intoId, fromId)
    store.run('UPDATE collections SET deleted_at = now() WHERE id = ?', fromId)
    store.run('UPDATE collections SET merged_into = :intoId WHERE :fromId IN (id, merged_into)', { fromId, intoId })
    const into = requireCollection(store, userId, intoId)
    return { success: true, into, moved, alreadyThere: members.length - moved, trashedId: fromId }
  })
}

/** By the id of the session, the collections that somebody took it out of. */
export function listFormerCollections(store: Store, userId: string): Map<string, string[]> {
  const rows = store.all<{ sessionId: string; id: string }>(
    `SELECT session_id AS sessionId, collection_id AS id
     FROM former_collections JOIN collections ON collections.id = collection_id
     WHERE user_id = ?`,
    userId,
  )
  const bySession = groupBy(rows, ({ sessionId }) => sessionId)
  return new Map([...bySession].map(([sessionId, former]) => [sessionId, former.map(({ id }) => id)]))
}

export function listRules(store: Store, userId: string, kind?: CollectionRule['kind']): CollectionRule[] {
  return store.all<CollectionRule>(
    `SELECT rule.kind, value, collection_id AS projectId
     FROM collection_rules AS rule JOIN collections AS c ON c.id = collection_id
     WHERE rule.user_id = :userId AND deleted_at IS NULL AND (:kind IS NULL OR rule.kind = :kind)
     ORDER BY value`,
    { userId, kind: kind ?? null },
  )
}

/** Takes the place of another rule for the same series or text. Returns how many recordings it has filed at once. */
export function setRule(store: Store, userId: string, rule: CollectionRule): number {
  return store.transaction(() => {
    requireCollection(store, userId, rule.projectId)
    store.run(
      `INSERT INTO collection_rules (user_id, kind, value, collection_id) VALUES (:userId, :kind, :value, :projectId)
       ON CONFLICT DO UPDATE SET collection_id = :projectId`,
      { ...rule, userId },
    )
    // The rule may have been stopped and be back.
    const sql = 'SELECT session_id AS id FROM former_collections WHERE collection_id = ?'
    const left = new Set(store.all<{ id: string }>(sql, rule.projectId).map(({ id }) => id))
    const sessions = listTitled(store, userId).filter((session) => matchesRule(session, rule) && !left.has(session.id))
    const ids = sessions.map(({ id }) => id)
    return addMembers(store, rule.projectId, ids, 'rule')
  })
}

export function removeRule(store: Store, userId: string, { kind, value }: FilingRule): void {
  const sql = 'DELETE FROM collection_rules WHERE user_id = ? AND kind = ? AND value = ?'
  if (store.run(sql, userId, kind, value) === 0) throw notFound('Rule')
}

interface TitledSession {
  id: string
  name: string
  /** Of the calendar, for a meeting that was recorded from it. */
  seriesId: string | null
}

/** Goes by the tags in its name and by the rules. For a session that is new, or had `earlierName`. */
export function fileByRules(store: Store, userId: string, sessionId: string, earlierName?: string): void {
  const session = listTitled(store, userId, sessionId)[0]
  if (!session) return
  const tags = newTagsIn(session.name, earlierName)
  if (tags.size > 0) {
    const sql = 'SELECT id, slug FROM collections WHERE user_id = ? AND deleted_at IS NULL'
    const tagged = store.all<{ id: string; slug: string }>(sql, userId).filter(({ slug }) => tags.has(slug))
    for (const { id } of tagged) addMembers(store, id, [sessionId], 'tag')
  }
  for (const rule of listRules(store, userId)) {
    if (matchesRule({ ...session, earlierName }, rule)) addMembers(store, rule.projectId, [sessionId], 'rule')
  }
}

function listTitled(store: Store, userId: string, id: string | null = null): TitledSession[] {
  return store.all<TitledSession>(
    `SELECT session.id, name, coalesce(session.calendar_series_id, stream.calendar_series_id) AS seriesId
     FROM work_sessions AS session
     LEFT JOIN streaming_sessions AS stream ON stream.id = streaming_session_id
     WHERE session.user_id = :userId AND deleted_at IS NULL AND (:id IS NULL OR session.id = :id)`,
    { userId, id },
  )
}
