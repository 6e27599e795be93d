/** Prompts as computers keep them: with a title and one text. */
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import { PROMPT_NAME_MAX } from '@shared/cloud/prompts'
import type { SyncedPrompt } from '@shared/cloud/synced-changes'
import { foldAccents } from '@shared/text/fold'
import { findPromptByName } from './prompts'

/**
 * The columns as SQLite returns them: the tags as JSON text, the favorite as 0 or 1, the times as
 * text. `synced_at` is no column, so it is left out here and filled in on reading.
 */
type Row = Omit<SyncedPrompt, 'tags' | 'is_favorite' | 'created_at' | 'updated_at' | 'synced_at'> & {
  tags: string
  is_favorite: number
  created_at: string
  updated_at: string
}

/** `ids` is a JSON list. */
export function listSyncedPrompts(store: Store, userId: string, ids: string): SyncedPrompt[] {
  // `json_each` turns the list into rows, so one parameter serves any number of ids. Ids of other
  // users drop out without an error.
  const sql = `
    SELECT id, id AS server_id, display_name AS title, template_raw AS body, tags_json AS tags, is_favorite, usage_count,
           created_at, updated_at
    FROM prompts WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))`
  return store.all<Row>(sql, userId, ids).map((row) => ({
    ...row,
    tags: parseTexts(row.tags),
    is_favorite: row.is_favorite === 1,
    created_at: Date.parse(row.created_at),
    updated_at: Date.parse(row.updated_at),
    synced_at: store.now(),
  }))
}

export function saveSyncedPrompt(
  store: Store,
  userId: string,
  prompt: Pick<SyncedPrompt, 'id' | 'title' | 'body' | 'tags' | 'is_favorite'> & {
    createdAt: string
    updatedAt: string
  },
): void {
  const { id, title, body, createdAt, updatedAt } = prompt
  // The insert for a known id always ends in the update, which does not set `name`. The empty name
  // passed for it is therefore never stored, and no free name has to be searched.
  const isKnown = store.get('SELECT 1 FROM prompts WHERE id = ?', id)
  store.run(
    `INSERT INTO prompts (id, user_id, name, display_name, tags_json, task, template_raw, is_favorite, created_at, updated_at)
     VALUES (:id, :userId, :name, :title, :tags, '', :body, :isFavorite, :createdAt, :updatedAt)
     ON CONFLICT (id) DO UPDATE SET
       display_name = :title, tags_json = :tags, template_raw = :body, is_favorite = :isFavorite, updated_at = :updatedAt`,
    {
      id,
      userId,
      // What the person types to use it stays the same.
      name: isKnown ? '' : freeNameFor(store, userId, title),
      title,
      body,
      tags: JSON.stringify(prompt.tags),
      isFavorite: Number(prompt.is_favorite),
      createdAt,
      updatedAt,
    },
  )
}

/**
 * An id that is unknown or belongs to somebody else deletes nothing and raises nothing.
 */
export function deletePrompt(store: Store, userId: string, id: string): void {
  store.run('DELETE FROM prompts WHERE user_id = ? AND id = ?', userId, id)
}

/** What the person types after a slash. */
export function commandName(title: string): string {
  const name = foldAccents(title).replace(/[^a-z0-9]+/g, '-')
  // Cut first and trimmed after, so a cut that lands on a hyphen leaves none at the end: 'weekly
  // plan!' becomes 'weekly-plan-' and then 'weekly-plan'. A title without a usable character
  // becomes 'prompt'.
  return name.slice(0, PROMPT_NAME_MAX).replace(/^-|-$/g, '') || 'prompt'
}

/**
 * Counts up from 2 until no prompt of the user has the name: with 'plan' and 'plan-2' taken, the
 * result is 'plan-3'. Six characters are kept back for the hyphen and up to five digits.
 */
function freeNameFor(store: Store, userId: string, title: string): string {
  const name = commandName(title)
  let free = name
  for (let number = 2; findPromptByName(store, userId, free); number++) {
    free = `${name.slice(0, PROMPT_NAME_MAX - 6)}-${number}`
  }
  return free
}
