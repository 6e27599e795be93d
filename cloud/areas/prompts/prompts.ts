/*
 * Stores the prompts of each user and turns database rows into the `Prompt` that the application
 * knows. One table of field and column names drives both reading and writing, so the two cannot
 * drift apart. Creating a prompt inserts the required columns and leaves the optional ones to
 * `updatePrompt`. Every query is bound to the user's id, so somebody else's prompt looks the same
 * as a missing one.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { Prompt, PromptCreateInput } from '@shared/cloud/prompts'
import { INPUT_PLACEHOLDER } from '@shared/text/prompt-template'

export interface NewPrompt extends PromptCreateInput {
  isSystem?: boolean
}

export type PromptChanges = Partial<PromptCreateInput>

/** Each prompt text with the column that holds it. */
const COLUMN_OF = {
  name: 'name',
  displayName: 'display_name',
  description: 'description',
  category: 'category',
  role: 'role',
  context: 'context',
  task: 'task',
  outputFormat: 'output_format',
  constraints: 'constraints',
  templateRaw: 'template_raw',
} satisfies Partial<Record<keyof PromptCreateInput, string>>
const TEXT_FIELDS = Object.keys(COLUMN_OF) as (keyof typeof COLUMN_OF)[]

/**
 * Each column is renamed to its field, for example `display_name AS displayName`, so a row needs
 * converting only where the types differ.
 */
const COLUMNS = `
  id, tags_json AS tags, ${TEXT_FIELDS.map((field) => `${COLUMN_OF[field]} AS ${field}`).join(', ')},
  is_favorite AS isFavorite, is_system AS isSystem, usage_count AS usageCount, last_used_at AS lastUsedAt,
  created_at AS createdAt, updated_at AS updatedAt`

interface PromptFilter {
  category?: string
  onlyFavorites?: boolean
  search?: string
}

/**
 * A row as the database gives it: flags are numbers and the tags are JSON text. `promptOf`
 * converts both.
 */
type PromptRow = Omit<Prompt, 'tags' | 'isFavorite' | 'isSystem' | 'inputPlaceholder'> & {
  tags: string
  isFavorite: number
  isSystem: number
}

export function insertPrompt(store: Store, userId: string, prompt: NewPrompt): string {
  const id = randomUUID()
  store.run(
    `INSERT INTO prompts (id, user_id, name, display_name, task, template_raw, is_system, created_at, updated_at)
     VALUES (:id, :userId, :name, :displayName, :task, :templateRaw, :isSystem, now(), now())`,
    {
      id,
      userId,
      name: prompt.name,
      displayName: prompt.displayName,
      task: prompt.task,
      templateRaw: prompt.templateRaw,
      isSystem: Number(prompt.isSystem ?? false),
    },
  )
  // Adds the optional fields, such as description and tags. `isSystem` is not among the columns it
  // writes, so it can be set only by the insert above.
  updatePrompt(store, userId, id, prompt)
  return id
}

/** Only the given fields. An empty text clears one. False when the user has no such prompt. */
export function updatePrompt(store: Store, userId: string, id: string, changes: PromptChanges): boolean {
  const { tags, isFavorite, ...texts } = changes
  // Spreading undefined or false adds nothing. An empty list of tags is truthy, so it does get
  // written and clears the old tags.
  const columns: Record<string, unknown> = {
    ...(tags && { tags_json: JSON.stringify(tags) }),
    ...(isFavorite !== undefined && { is_favorite: Number(isFavorite) }),
  }
  // Goes through the known fields rather than the given ones, so no key of the input can end up as
  // a column name in the SQL. Comparing with undefined lets an empty text through.
  for (const field of TEXT_FIELDS) if (texts[field] !== undefined) columns[COLUMN_OF[field]] = texts[field]
  const settings = Object.keys(columns).map((column) => `${column} = :${column}`)
  // For `{ displayName: 'Risks' }` this reads `SET display_name = :display_name, updated_at =
  // now()`. The time is always set, which keeps the statement valid when no field is given.
  const sql = `UPDATE prompts SET ${[...settings, 'updated_at = now()'].join(', ')} WHERE user_id = :userId AND id = :id`
  return store.run(sql, { ...columns, userId, id }) > 0
}

export function findPromptByName(store: Store, userId: string, name: string): string | undefined {
  return store.get<{ id: string }>('SELECT id FROM prompts WHERE user_id = ? AND name = ?', userId, name)?.id
}

export function getPrompt(store: Store, userId: string, id: string): Prompt | undefined {
  const row = store.get<PromptRow>(`SELECT ${COLUMNS} FROM prompts WHERE user_id = ? AND id = ?`, userId, id)
  return row && promptOf(row)
}

export function recordPromptUse(store: Store, userId: string, id: string): boolean {
  // Counts within the statement, so no earlier reading can be out of date. `updated_at` stays,
  // since using a prompt does not change it.
  const sql = 'UPDATE prompts SET usage_count = usage_count + 1, last_used_at = now() WHERE user_id = ? AND id = ?'
  return store.run(sql, userId, id) > 0
}

/**
 * A missing or empty category becomes null, which the query takes as any category. The search is
 * applied afterwards to the converted rows, which keeps their order by name.
 */
export function listPrompts(store: Store, userId: string, { category, onlyFavorites, search = '' }: PromptFilter) {
  return store
    .all<PromptRow>(
      `SELECT ${COLUMNS} FROM prompts
       WHERE user_id = :userId AND (:category IS NULL OR category = :category) AND (is_favorite OR NOT :onlyFavorites)
       ORDER BY name`,
      { userId, category: category || null, onlyFavorites: onlyFavorites ? 1 : 0 },
    )
    .map(promptOf)
    .filter((prompt) => mentions(prompt, search))
}

/** Not in SQL, whose LIKE knows the capitals of the English alphabet only. */
function mentions({ name, displayName, description }: Prompt, search: string): boolean {
  // An empty search matches every prompt, because every text includes the empty one. A missing
  // description simply does not match.
  return [name, displayName, description].some((text) => text?.toLowerCase().includes(search.toLowerCase()))
}

function promptOf(row: PromptRow): Prompt {
  // The spread comes first so that the converted fields replace the raw ones.
  return {
    ...row,
    tags: parseTexts(row.tags),
    isFavorite: row.isFavorite === 1,
    isSystem: row.isSystem === 1,
    inputPlaceholder: INPUT_PLACEHOLDER,
  }
}
