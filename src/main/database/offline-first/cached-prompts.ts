/*
 * Stores prompts in SQLite for their owners and turns them back into lists and booleans on
 * reading. Local changes and pulls share `writePrompt`, and differ in the columns that only a pull
 * may add. A pull runs in one transaction and skips prompts with changes that are still to go up.
 */
import type { UserId } from '@shared/ids'
import { textsOf } from '@shared/json'
import type { Columns } from '../rows'
import { type Db, selectAll, transaction } from '../statements'
import { parseList } from '../stored-json'
import { withoutUnsentChanges } from './outbound-operations'
import {
  isRemoved,
  type OfflineFirstInput,
  type Pulled,
  removeOwned,
  requireValues,
  softDeleteOwned,
  upsertOwned,
} from './owned-rows'

interface PromptInput extends OfflineFirstInput {
  title?: string
  body?: string
  tags?: string[]
  is_favorite?: boolean
  /** Only the cloud counts uses: a local change leaves the stored number alone. */
  usage_count?: number
}

/**
 * A prompt as SQLite holds it: the tags as a JSON text, the favourite mark as 1 or 0.
 */
type PromptRow = Omit<Required<PromptInput>, 'tags' | 'is_favorite'> & { tags: string; is_favorite: number }

export function upsertPrompt(db: Db, input: PromptInput): boolean {
  // The empty object keeps `usage_count` out of the written columns, even when the caller passed
  // one.
  return writePrompt(db, input, {})
}

export function softDeletePrompt(db: Db, userId: UserId, id: string): boolean {
  return softDeleteOwned(db, 'cached_prompts', userId, id)
}

export function applyPulledPrompts(db: Db, userId: UserId, prompts: Pulled<PromptInput>[]): void {
  requireValues('cached-prompt-store: applyPulledPrompts', { userId })
  transaction(db, () => {
    for (const prompt of withoutUnsentChanges(db, userId, 'prompt', prompts)) {
      if (isRemoved(prompt)) {
        removeOwned(db, 'cached_prompts', userId, prompt.id)
        continue
      }
      const synced = { ...prompt, user_id: userId, synced_at: prompt.synced_at ?? Date.now() }
      // A pulled prompt without a count is written with 0, not with the number stored before.
      writePrompt(db, synced, { usage_count: prompt.usage_count ?? 0 })
    }
  })
}

/** The last changed first. */
export function listPrompts(db: Db, userId: UserId): Required<PromptInput>[] {
  const sql = 'SELECT * FROM cached_prompts WHERE user_id = ? AND deleted = 0 ORDER BY updated_at DESC'
  return selectAll<PromptRow>(db, sql, userId).map((row) => ({
    ...row,
    tags: textsOf(parseList(row.tags)),
    is_favorite: row.is_favorite === 1,
  }))
}

function writePrompt(db: Db, input: PromptInput, fromCloud: Columns): boolean {
  const { id, user_id, title = '', body = '' } = input
  requireValues('cached-prompt-store: upsertPrompt', { id, user_id })
  // A favourite mark that is left out is written as 0, so a caller who changes just the title must
  // pass the mark along too.
  const content = { title, body, tags: JSON.stringify(textsOf(input.tags)), is_favorite: input.is_favorite ? 1 : 0 }
  return upsertOwned(db, 'cached_prompts', input, { ...content, ...fromCloud })
}
