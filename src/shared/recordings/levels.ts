/** How much of a recording made here goes to the cloud, in rising order. */
export const SYNC_LEVELS = ['local', 'text', 'audio', 'everything'] as const

export type SyncLevel = (typeof SYNC_LEVELS)[number]

export const DEFAULT_SYNC_LEVEL = 'text'

/** Also reads the two older words. An unknown value never sends media. */
export function normalizeSyncLevel(value: unknown, fallback: 'local' | 'text' = DEFAULT_SYNC_LEVEL): SyncLevel {
  if (value === 'private') return 'local'
  if (value === 'synced') return 'text'
  return SYNC_LEVELS.find((level) => level === value) ?? fallback
}

export function atLeast(level: SyncLevel, floor: SyncLevel): boolean {
  return SYNC_LEVELS.indexOf(level) >= SYNC_LEVELS.indexOf(floor)
}

/** The level that a second run over the same audio may set: a lower one, else null. */
export function chooseNarrowedSyncLevel(current: SyncLevel, requested: SyncLevel): SyncLevel | null {
  return atLeast(requested, current) ? null : requested
}

export function deriveCloudSyncOptedOut(level: SyncLevel): 0 | 1 {
  return level === 'local' ? 1 : 0
}
