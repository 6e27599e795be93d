/** The prompt library as last fetched, of one user at a time. */

import type { PromptRecord } from '@bridge/namespaces/prompt-cache'
import type { UserId } from '@shared/ids'
import { isNonEmptyText, isRecord, textsOf } from '@shared/json'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectValue, transaction } from '../statements'
import { parseList } from '../stored-json'

const OPTIONAL_TEXTS = ['description', 'category', 'role', 'context', 'outputFormat', 'constraints', 'lastUsedAt']

const SELECT = `
  SELECT id, name, display_name AS displayName, description, category, tags_json, role, context, task,
    input_placeholder AS inputPlaceholder, output_format AS outputFormat, constraints, template_raw AS templateRaw,
    is_favorite, is_system, usage_count AS usageCount, last_used_at AS lastUsedAt,
    created_at AS createdAt, updated_at AS updatedAt
  FROM prompt_cache WHERE user_id = ?`

interface PromptRow {
  tags_json: string
  is_favorite: number
  is_system: number
}

export function replacePromptCache(db: Db, userId: UserId, prompts: PromptRecord[]): void {
  if (!isNonEmptyText(userId)) throw new Error('[prompt-cache] replacePromptCache requires non-empty userId')
  const now = Date.now()
  transaction(db, () => {
    clearPromptCache(db)
    for (const prompt of prompts)
      insertRow(db, 'prompt_cache', { ...toColumns(prompt), user_id: userId, cached_at: now })
  })
}

/** Favourites first, then the most used, then the newest. */
export function getCachedPrompts(db: Db, userId: UserId): PromptRecord[] {
  const sql = `${SELECT} ORDER BY is_favorite DESC, usage_count DESC, created_at DESC`
  return selectAll<PromptRow>(db, sql, userId).flatMap((row) => rowToData(row) ?? [])
}

/** 0 when nothing is cached. */
export function getCacheTimestamp(db: Db, userId: UserId): number {
  return selectValue(db, 'SELECT max(cached_at) FROM prompt_cache WHERE user_id = ?', userId) ?? 0
}

export function clearPromptCache(db: Db): void {
  execute(db, 'DELETE FROM prompt_cache')
}

/** Reads an object of the cloud service; null when it is no prompt. */
export function safeRowToData(source: unknown): PromptRecord | null {
  if (!isRecord(source)) return null
  const { id, name, displayName, task, templateRaw, createdAt, updatedAt, inputPlaceholder, usageCount } = source
  if (!isNonEmptyText(id) || !isText(name) || !isText(displayName) || !isText(task)) return null
  if (!isText(templateRaw) || !isText(createdAt) || !isText(updatedAt)) return null
  return {
    ...Object.fromEntries(OPTIONAL_TEXTS.flatMap((key) => (isText(source[key]) ? [[key, source[key]]] : []))),
    id,
    name,
    displayName,
    task,
    templateRaw,
    createdAt,
    updatedAt,
    tags: textsOf(source.tags),
    inputPlaceholder: isText(inputPlaceholder) ? inputPlaceholder : '{{INPUT}}',
    isFavorite: source.isFavorite === true,
    isSystem: source.isSystem === true,
    usageCount: typeof usageCount === 'number' ? usageCount : 0,
  }
}

function rowToData(row: PromptRow): PromptRecord | null {
  const tags = parseList(row.tags_json)
  return safeRowToData({ ...row, tags, isFavorite: row.is_favorite === 1, isSystem: row.is_system === 1 })
}

function toColumns(prompt: PromptRecord) {
  return {
    id: prompt.id,
    name: prompt.name,
    display_name: prompt.displayName,
    description: prompt.description,
    category: prompt.category,
    tags_json: JSON.stringify(prompt.tags),
    role: prompt.role,
    context: prompt.context,
    task: prompt.task,
    input_placeholder: prompt.inputPlaceholder,
    output_format: prompt.outputFormat,
    constraints: prompt.constraints,
    template_raw: prompt.templateRaw,
    is_favorite: Number(prompt.isFavorite),
    is_system: Number(prompt.isSystem),
    usage_count: prompt.usageCount,
    last_used_at: prompt.lastUsedAt,
    created_at: prompt.createdAt,
    updated_at: prompt.updatedAt,
  }
}

function isText(value: unknown): value is string {
  return typeof value === 'string'
}
