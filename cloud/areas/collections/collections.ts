/*
 * Keeps a user's collections in the SQL store: listing, finding, creating, changing, trashing and
 * restoring them. The list and the single lookup share one SELECT, and collectionOf turns its JSON
 * columns into arrays. Creating, changing and restoring each run in a transaction that checks the
 * name before it writes, so two live collections of a user do not end up with the same name key.
 * Trashing only sets deleted_at, and most rules here turn on that column: names in the trash are
 * free to take, slugs there are not.
 */
import { randomUUID } from 'node:crypto'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import {
  COLLECTION_NAME_TAKEN,
  type Collection,
  type CollectionChanges,
  type CollectionFields,
  collectionNameKey,
  defaultCollectionColor,
  type ExistingCollection,
} from '@shared/cloud/collections'

/**
 * Counted in code points, before a number such as -2 is added, so a numbered slug can be longer.
 */
const MAX_SLUG_LENGTH = 40

/** The `CollectionLabel`s of the row named `session` in the surrounding query, as JSON text. */
export const COLLECTION_LABELS_SQL = `(
  SELECT json_group_array(json_object('id', c.id, 'name', c.name, 'slug', c.slug, 'color', c.color))
  FROM collection_members AS member JOIN collections AS c ON c.id = member.collection_id
  WHERE member.session_id = session.id AND c.deleted_at IS NULL
)`

/** Only finished recordings count: the collection's page lists no others. */
const SELECT_COLLECTIONS = `
  SELECT c.id, c.name, slug, color, kind, brief, aliases_json, archived_at, c.deleted_at, merged_into,
         count(transcripts.id) AS memberCount, coalesce(max(session.created_at), c.created_at) AS lastActivityAt,
         (SELECT json_group_array(json_object('kind', rule.kind, 'value', value))
          FROM collection_rules AS rule WHERE collection_id = c.id) AS rules_json
  FROM collections AS c
  LEFT JOIN collection_members AS member ON member.collection_id = c.id
  LEFT JOIN work_sessions AS session ON session.id = member.session_id AND session.deleted_at IS NULL
  LEFT JOIN transcripts ON transcripts.session_id = session.id`

/**
 * The two JSON columns come from SQL as text; collectionOf is the one place that parses them.
 */
type CollectionRow = Omit<Collection, 'aliases' | 'rules'> & { aliases_json: string; rules_json: string }

/** All of them, also the archived ones and those in the trash: to the application, a missing one is gone for good. */
export function listCollections(store: Store, userId: string): Collection[] {
  // The joins give one row per member, hence the grouping. A collection without members still
  // gives one row of nulls, so memberCount is 0 and lastActivityAt falls back to its created_at.
  const sql = `${SELECT_COLLECTIONS} WHERE c.user_id = ? GROUP BY c.id ORDER BY c.name COLLATE NOCASE`
  return store.all<CollectionRow>(sql, userId).map(collectionOf)
}

/** Also one in the trash. */
export function findCollection(store: Store, userId: string, id: string): Collection | undefined {
  // The user is part of the condition, so the id of somebody else's collection looks the same as
  // an unknown one.
  const row = store.get<CollectionRow>(
    `${SELECT_COLLECTIONS} WHERE c.user_id = ? AND c.id = ? GROUP BY c.id`,
    userId,
    id,
  )
  return row && collectionOf(row)
}

/** Refuses one that the user does not have, or has in the trash. */
export function requireCollection(store: Store, userId: string, id: string): Collection {
  const collection = findCollection(store, userId, id)
  if (!collection || collection.deleted_at) throw notFound('Collection')
  return collection
}

/**
 * For callers that skip a missing collection instead of refusing, and without the joins and counts
 * of findCollection.
 */
export function hasCollection(store: Store, userId: string, id: string): boolean {
  return !!store.get('SELECT 1 FROM collections WHERE user_id = ? AND id = ? AND deleted_at IS NULL', userId, id)
}

export function createCollection(store: Store, userId: string, fields: CollectionFields): Collection {
  return store.transaction(() => {
    // Needs no id to except, because the new row does not exist yet.
    refuseTakenName(store, userId, fields.name)
    // Made here and not by the database, since the default color is derived from it.
    const id = randomUUID()
    store.run(
      `INSERT INTO collections (id, user_id, name, slug, color, kind, brief, aliases_json, created_at)
       VALUES (:id, :userId, :name, :slug, :color, :kind, :brief, :aliases, now())`,
      {
        id,
        userId,
        name: fields.name,
        slug: freeSlug(store, userId, id, fields.name),
        color: fields.color ?? defaultCollectionColor(id),
        kind: fields.kind ?? 'custom',
        brief: fields.brief ?? null,
        aliases: JSON.stringify(fields.aliases ?? []),
      },
    )
    // Read back so that the reply has the computed columns too, such as memberCount.
    return requireCollection(store, userId, id)
  })
}

/** What `changes` does not name stays as it is. */
export function updateCollection(store: Store, userId: string, id: string, changes: CollectionChanges): Collection {
  return store.transaction(() => {
    const before = requireCollection(store, userId, id)
    // A key that is present wins even when its value is null, which is how a brief is cleared.
    const after = { ...before, ...changes }
    // Passing the id keeps a new spelling with the same key from clashing with the collection
    // itself.
    if (after.name !== before.name) refuseTakenName(store, userId, after.name, id)
    // Archiving again keeps the first archived_at, and a change that leaves out archived keeps the
    // present state. The slug changes only with the name, so tags in titles go on matching after a
    // change of color.
    store.run(
      `UPDATE collections
       SET name = :name, slug = :slug, color = :color, kind = :kind, brief = :brief, aliases_json = :aliases,
           archived_at = iif(:isArchived, coalesce(archived_at, now()), NULL)
       WHERE id = :id`,
      {
        id,
        name: after.name,
        slug: after.name === before.name ? before.slug : freeSlug(store, userId, id, after.name),
        color: after.color,
        kind: after.kind,
        brief: after.brief,
        aliases: JSON.stringify(after.aliases),
        isArchived: Number(changes.archived ?? before.archived_at !== null),
      },
    )
    return requireCollection(store, userId, id)
  })
}

/** The recordings stay where they are, and are in the collection again once it is restored. */
export function trashCollection(store: Store, userId: string, id: string): void {
  // The update below goes by id alone, so this check is what ties it to the user. It also keeps
  // the deleted_at of one already in the trash.
  requireCollection(store, userId, id)
  store.run('UPDATE collections SET deleted_at = now() WHERE id = ?', id)
}

/** Refused when another collection has taken its name meanwhile. */
export function restoreCollection(store: Store, userId: string, id: string): void {
  store.transaction(() => {
    const collection = findCollection(store, userId, id)
    if (!collection) throw notFound('Collection')
    refuseTakenName(store, userId, collection.name, id)
    // With merged_into left set, addToCollections would go on filing into the other collection.
    // Rules that a merge moved stay there.
    store.run('UPDATE collections SET deleted_at = NULL, merged_into = NULL WHERE id = ?', id)
  })
}

function refuseTakenName(store: Store, userId: string, name: string, exceptId?: string): void {
  const sql = 'SELECT id, name, slug FROM collections WHERE user_id = ? AND deleted_at IS NULL'
  const existing = store
    .all<ExistingCollection>(sql, userId)
    .find((other) => other.id !== exceptId && collectionNameKey(other.name) === collectionNameKey(name))
  if (!existing) return
  throw new Refusal(409, COLLECTION_NAME_TAKEN, `There is a collection named ${existing.name} already`, { existing })
}

/** The tag that a title can name. Those in the trash keep theirs. */
function freeSlug(store: Store, userId: string, id: string, name: string): string {
  // "Q3 Budget & Plan" gives q3, budget and plan; a name without letters or digits gives
  // collection.
  const words = name
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? ['collection']
  // Spreading splits by code point, so the cut never halves a surrogate pair. When the 40th
  // character is a hyphen, it is dropped.
  const slug = [...words.join('-')].slice(0, MAX_SLUG_LENGTH).join('').replace(/-$/, '')
  const sql = 'SELECT slug FROM collections WHERE user_id = ? AND id <> ?'
  const taken = new Set(store.all<{ slug: string }>(sql, userId, id).map((other) => other.slug))
  // Ends because the taken slugs are finite: with weekly and weekly-2 taken, the result is
  // weekly-3.
  for (let number = 1; ; number++) {
    const candidate = number === 1 ? slug : `${slug}-${number}`
    if (!taken.has(candidate)) return candidate
  }
}

/**
 * Takes the JSON columns out of the row so that they do not reach the reply. Without rules the SQL
 * gives an empty JSON array, so there is text to parse.
 */
function collectionOf({ aliases_json, rules_json, ...row }: CollectionRow): Collection {
  return { ...row, aliases: parseTexts(aliases_json), rules: JSON.parse(rules_json) }
}
