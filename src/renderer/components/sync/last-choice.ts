/** The level that this person last sent a recording at. */
import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'

export const CLOUD_SYNC_LEVELS: readonly CloudSyncLevel[] = ['text', 'audio', 'everything']

const PREFIX = 'quorvel-sync-choice'
const KEY = 'level'

export function readLastChoice(): CloudSyncLevel {
  const stored = localStore.read(namespacedCacheKey(PREFIX, KEY))
  return CLOUD_SYNC_LEVELS.find((level) => level === stored) ?? 'audio'
}

export function writeLastChoice(level: CloudSyncLevel): void {
  localStore.write(namespacedCacheKey(PREFIX, KEY), level)
}
