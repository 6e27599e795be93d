/*
 * Gives a page the cached prompts, the cache's age in milliseconds and a way to start a sync. A
 * failed sync can come back as `ok: false` with an error text, so check `ok` before reading
 * `count`.
 */
import { request } from '../operations'

export interface PromptRecord {
  id: string
  name: string
  displayName: string
  description?: string
  category?: string
  tags: string[]
  role?: string
  context?: string
  task: string
  inputPlaceholder: string
  outputFormat?: string
  constraints?: string
  templateRaw: string
  isFavorite: boolean
  isSystem: boolean
  usageCount: number
  lastUsedAt?: string
  createdAt: string
  updatedAt: string
}

export const promptCache = {
  listCached: request<() => PromptRecord[]>('prompt-cache:list-cached'),
  getCacheAge: request<() => { ageMs: number }>('prompt-cache:get-cache-age'),
  triggerSync: request<() => { ok: true; count: number } | { ok: false; error: string }>('prompt-cache:trigger-sync'),
}
