/** The finished rows that a person has hidden on this computer: when each was hidden, by row id. */

import type { localStore } from '@renderer/lib/local-store'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { DAY } from '@shared/time/durations'

export const DISMISSED_MAX_AGE_MS = 30 * DAY
export const DISMISSED_MAX_ENTRIES = 200

const DISMISSED_KEY_PREFIX = 'activity-dismissed:'

export type Dismissals = ReadonlyMap<string, number>

type Store = Pick<typeof localStore, 'read' | 'writeJson'>

/**
 * Users keep separate lists on the same computer; without a user the list goes under anon.
 */
export function dismissalStorageKey(userId: string | null): string {
  return DISMISSED_KEY_PREFIX + (userId ?? 'anon')
}

export function parseDismissals(text: string | null, now: number): Dismissals {
  const stored = parseJson(text)
  if (text && stored === undefined) console.warn('[activity-dismissed] unparseable blob; ignoring')
  // Damaged entries are dropped one by one, so a single bad one does not cost the others.
  const entries = Array.isArray(stored) ? stored.filter(isEntry) : []
  return pruneDismissals(new Map(entries.map(({ id, at }) => [id, at])), now)
}

/**
 * Runs on loading and on saving. The entries are sorted oldest first, so the slice from the end
 * keeps the newest 200; of 201 young entries the oldest is lost.
 */
function pruneDismissals(dismissals: Dismissals, now: number): Dismissals {
  const young = [...dismissals].filter(([, at]) => now - at <= DISMISSED_MAX_AGE_MS)
  return new Map(young.sort(([, a], [, b]) => a - b).slice(-DISMISSED_MAX_ENTRIES))
}

export function loadDismissals(store: Store, key: string, now: number): Dismissals {
  return parseDismissals(store.read(key), now)
}

/** Returns what was written, or should have been. */
export function saveDismissals(store: Store, key: string, dismissals: Dismissals, now: number): Dismissals {
  const pruned = pruneDismissals(dismissals, now)
  const entries = [...pruned].map(([id, at]) => ({ id, at }))
  // A failed write only warns: the caller still gets the pruned map and can go on from memory.
  if (!store.writeJson(key, entries)) console.warn('[activity-dismissed] not stored; kept until this page closes')
  return pruned
}

/**
 * An id already present keeps its first time and the same Map comes back, so hiding a row again
 * does not make the dismissal last longer.
 */
export function addDismissal(dismissals: Dismissals, id: string, now: number): Dismissals {
  return dismissals.has(id) ? dismissals : new Map(dismissals).set(id, now)
}

function isEntry(value: unknown): value is { id: string; at: number } {
  return isRecord(value) && isNonEmptyText(value.id) && Number.isFinite(value.at)
}
