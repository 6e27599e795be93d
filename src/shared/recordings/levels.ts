/** How much of a recording made here goes to the cloud, in rising order. */
export type SyncLevel = 'local' | 'text' | 'audio' | 'everything'

export const SYNC_LEVELS: readonly SyncLevel[] = ['local', 'text', 'audio', 'everything']
export const DEFAULT_SYNC_LEVEL = 'text'

/** The fallback is never a level that sends media. */
export function normalizeSyncLevel(value: unknown, fallback: 'local' | 'text' = DEFAULT_SYNC_LEVEL): SyncLevel {
  return SYNC_LEVELS.find((level) => level === value) ?? fallback
}

export function atLeast(level: SyncLevel, floor: SyncLevel): boolean {
  return SYNC_LEVELS.indexOf(level) >= SYNC_LEVELS.indexOf(floor)
}
