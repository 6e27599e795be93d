/** The streaming sessions whose recording the cloud has confirmed, so that their WAV is not offered again. */

import { localStore } from '@renderer/lib/local-store'
import { isNonEmptyText } from '@shared/json'

const STORED_RECORDING_REGISTRY_CAP = 200

const STORAGE_KEY = 'recordings-stored-on-server'

export function markSessionStoredOnServer(sessionId: string): void {
  if (!sessionId) return
  const ids = [...readIds().filter((id) => id !== sessionId), sessionId].slice(-STORED_RECORDING_REGISTRY_CAP)
  if (!localStore.writeJson(STORAGE_KEY, ids)) {
    console.warn('[StoredRecordingRegistry] write failed; the WAV stays listed as recoverable:', sessionId)
  }
}

export function isSessionStoredOnServer(sessionId: string): boolean {
  return readIds().includes(sessionId)
}

function readIds(): string[] {
  const stored = localStore.readJson(STORAGE_KEY)
  return Array.isArray(stored) ? stored.filter(isNonEmptyText) : []
}
