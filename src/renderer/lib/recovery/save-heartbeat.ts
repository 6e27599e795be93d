/** Which meeting saves are running in any window. A save that stops beating, as after a crash, is not running. */
import { isRecord } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import { localStore } from '../local-store'

export const STORAGE_KEY = 'meeting-save-heartbeats'

const STALE_MS = 30 * SECOND
const DONE_KEEP_MS = 10 * SECOND

export interface SaveEntry {
  id: string
  beatAt: number
  /** Only once the save has finished. */
  doneAt?: number
}

export function listSaves(now = Date.now()): SaveEntry[] {
  const stored = localStore.readJson(STORAGE_KEY)
  const entries = Array.isArray(stored) ? stored.filter(isSaveEntry) : []
  return entries.filter(({ beatAt, doneAt }) =>
    doneAt === undefined ? now - beatAt < STALE_MS : now - doneAt < DONE_KEEP_MS,
  )
}

function isSaveEntry(value: unknown): value is SaveEntry {
  return isRecord(value) && typeof value.id === 'string' && typeof value.beatAt === 'number'
}
