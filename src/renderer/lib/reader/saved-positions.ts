/** Where the person stopped listening, for each recording. It stays on this computer. */

import type { localStore } from '@renderer/lib/local-store'
import { isRecord } from '@shared/json'
import { copiesOf, type KnownRecording } from '@shared/recordings/copies'
import type { Milliseconds, Seconds } from '@shared/time/durations'

export const MAX_SAVED_POSITIONS = 200

type Storage = Pick<typeof localStore, 'readJson' | 'writeJson'>

interface SavedPosition {
  at: Seconds
  savedAt?: Milliseconds
}

export function readSavedPosition(storage: Storage, userId: string, recordingId: string): Seconds {
  const at = readAll(storage, userId)[recordingId]?.at
  return typeof at === 'number' && at > 0 ? at : 0
}

/** Of these recordings, those that were heard in part, the last one first. */
export function recentlyHeard<Row extends KnownRecording>(
  storage: Storage,
  userId: string,
  rows: readonly Row[],
): { id: string; positionSec: Seconds }[] {
  const positions = readAll(storage, userId)
  if (Object.keys(positions).length === 0) return []
  return rows
    .flatMap((row) => {
      // The player knows a recording by its copy here, which keeps its id when the text arrives in the account.
      const { at = 0, savedAt = 0 } = positions[copiesOf(row).here ?? row.id] ?? {}
      return at > 0 ? [{ id: row.id, positionSec: at, savedAt }] : []
    })
    .sort((a, b) => b.savedAt - a.savedAt)
}

export function writeSavedPosition(
  storage: Storage,
  userId: string,
  recordingId: string,
  at: Seconds,
  now: Milliseconds = Date.now(),
): void {
  if (!recordingId || !Number.isFinite(at) || at < 0) return
  const positions: Record<string, SavedPosition> = {
    ...readAll(storage, userId),
    [recordingId]: { at: Math.round(at * 10) / 10, savedAt: now },
  }
  const oldestFirst = Object.entries(positions).sort(([, a], [, b]) => (a.savedAt ?? 0) - (b.savedAt ?? 0))
  storage.writeJson(keyOf(userId), Object.fromEntries(oldestFirst.slice(-MAX_SAVED_POSITIONS)))
}

function readAll(storage: Storage, userId: string): Record<string, SavedPosition> {
  const stored = storage.readJson(keyOf(userId))
  return isRecord(stored) ? (stored as Record<string, SavedPosition>) : {}
}

function keyOf(userId: string): string {
  return `playback-positions:${userId}`
}
