import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { Prompt } from '@shared/cloud/prompts'

export type NewPrompt = Pick<
  Prompt,
  'name' | 'displayName' | 'description' | 'category' | 'task' | 'templateRaw' | 'isFavorite'
>

export interface PromptFilter {
  category?: string
  onlyFavorites?: boolean
  search?: string
}

type PromptRow = Omit<Prompt, 'tags' | 'isFavorite' | 'isSystem' | 'inputPlaceholder'> & {
  tags: string
  isFavorite: number
  isSystem: number
}

export function insertPrompt(store: Store, userId: string, prompt: NewPrompt): string {
  const id = randomUUID()
  store.run(
    `INSERT INTO prompts (id, user_id, name, display_name, description, category, task, template_raw, is_favorite,
                          created_at, updated_at)
     VALUES (:id, :userId, :name, :displayName, :description, :category, :task, :templateRaw, :isFavorite, now(), now())`,
    { ...prompt, id, userId, isFavorite: Number(prompt.isFavorite) },
  )
  return id
}

export function listPrompts(store: Store, userId: string, { category, onlyFavorites, search = '' }: PromptFilter) {
  return store
    .all<PromptRow>(
      `SELECT id, name, display_name AS displayName, description, category, tags_json AS tags, role, context, task,
              output_format AS outputFormat, constraints, template_raw AS templateRaw, is_favorite AS isFavorite,
              is_system AS isSystem, usage_count AS usageCount, last_used_at AS lastUsedAt,
              created_at AS createdAt, updated_at AS updatedAt
       FROM prompts
       WHERE user_id = :userId AND (:category IS NULL OR category = :category) AND (is_favorite OR NOT :onlyFavorites)
       ORDER BY name`,
      { userId, category: category || null, onlyFavorites: onlyFavorites ? 1 : 0 },
    )
    .map(promptOf)
    .filter((prompt) => mentions(prompt, search))
}

/** Not in SQL, whose LIKE knows the capitals of the English alphabet only. */
function mentions({ name, displayName, description }: Prompt, search: string): boolean {
  return [name, displayName, description].some((text) => text?.toLowerCase().includes(search.toLowerCase()))
}

function promptOf(row: PromptRow): Prompt {
  return {
    ...row,
    tags: parseTexts(row.tags),
    isFavorite: row.isFavorite === 1,
    isSystem: row.isSystem === 1,
    inputPlaceholder: '{{INPUT}}',
  }
}
