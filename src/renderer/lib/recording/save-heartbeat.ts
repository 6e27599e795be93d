/** Which meeting saves are running in any window. A save that stops beating, as after a crash, is not running. */

import { localStore, onChangedElsewhere } from '@renderer/lib/local-store'
import type { Unsubscribe } from '@shared/events'
import { isRecord } from '@shared/json'
import { SECOND } from '@shared/time/durations'

export const STORAGE_KEY = 'meeting-save-heartbeats'
export const BEAT_MS = 5 * SECOND
export const STALE_MS = 30 * SECOND
export const DONE_KEEP_MS = 10 * SECOND

const CHANGE_EVENT = 'meeting-saves-changed'

export interface SaveEntry {
  id: string
  /** Every id that the recording is known by, the save's own first. */
  ids: string[]
  title: string
  phase: 'uploading' | 'done' | 'failed'
  startedAt: number
  beatAt: number
  /** Only once the save has finished. */
  doneAt?: number
}

/** What this window wrote last. Used when the storage is empty, damaged or too full to take it. */
let lastWritten = { entries: [] as SaveEntry[], isStored: true }

const ownSaves = new Map<string, { entry: SaveEntry; heartbeat: ReturnType<typeof setInterval> }>()

export function markSaveRunning(id: string, otherIds: readonly (string | null | undefined)[] = [], title = ''): void {
  if (!id) return
  const ids = [...new Set([id, ...otherIds.flatMap((other) => other || [])])]
  const entry: SaveEntry = { id, ids, title, phase: 'uploading', startedAt: Date.now(), beatAt: Date.now() }
  clearInterval(ownSaves.get(id)?.heartbeat)
  // Each beat writes the whole entry, which brings it back after a sleep or after another window overwrote it.
  ownSaves.set(id, { entry, heartbeat: setInterval(() => put({ ...entry, beatAt: Date.now() }), BEAT_MS) })
  put(entry)
}

/** Ends a save that this window started. */
export function markSaveFinished(id: string, phase: 'done' | 'failed' = 'done'): void {
  const save = ownSaves.get(id)
  if (!save) return
  clearInterval(save.heartbeat)
  ownSaves.delete(id)
  put({ ...save.entry, phase, doneAt: Date.now() })
}

export function listSaves(now = Date.now()): SaveEntry[] {
  return readEntries().filter(({ beatAt, doneAt }) =>
    doneAt === undefined ? now - beatAt < STALE_MS : now - doneAt < DONE_KEEP_MS,
  )
}

export function isSaveRunning(id: string): boolean {
  return listSaves().some(({ ids, doneAt }) => doneAt === undefined && ids.includes(id))
}

/** Calls back after a change in this window or another. */
export function onSavesChange(listener: () => void): Unsubscribe {
  const stopElsewhere = onChangedElsewhere(STORAGE_KEY, listener)
  window.addEventListener(CHANGE_EVENT, listener)
  return () => {
    stopElsewhere()
    window.removeEventListener(CHANGE_EVENT, listener)
  }
}

function readEntries(): SaveEntry[] {
  const stored = lastWritten.isStored ? localStore.readJson(STORAGE_KEY) : undefined
  if (stored === undefined) return lastWritten.entries
  return Array.isArray(stored) ? stored.filter(isSaveEntry) : []
}

function put(entry: SaveEntry): void {
  const saves = listSaves()
  const index = saves.findIndex(({ id }) => id === entry.id)
  const entries = index < 0 ? [...saves, entry] : saves.with(index, entry)
  lastWritten = { entries, isStored: localStore.writeJson(STORAGE_KEY, entries) }
  window.dispatchEvent(new Event(CHANGE_EVENT))
}

function isSaveEntry(value: unknown): value is SaveEntry {
  return isRecord(value) && typeof value.id === 'string' && Array.isArray(value.ids) && typeof value.title === 'string'
}
