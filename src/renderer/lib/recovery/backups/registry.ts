/** The list of backups in local storage, which every window can read at once. It can lose writes; the records cannot. */
import { localStore } from '@renderer/lib/local-store'
import { isRecord, parseJson } from '@shared/json'
import type { PendingUpload } from './entry'

export const REGISTRY_KEY = 'quorvel_pending_uploads'

/** The entries of all accounts. */
export function getPendingUploads(): PendingUpload[] {
  const stored = localStore.readJson(REGISTRY_KEY)
  return Array.isArray(stored) ? stored.filter(isEntry) : []
}

export function changeRegistry(change: (entries: PendingUpload[]) => PendingUpload[]): void {
  const entries = change(getPendingUploads())
  const withoutSegments = () => entries.map((entry) => ({ ...entry, segments: [] }))
  const isWritten =
    putDamagedListAside() &&
    (localStore.writeJson(REGISTRY_KEY, entries) || localStore.writeJson(REGISTRY_KEY, withoutSegments()))
  if (!isWritten) console.warn('[Backup] The registry could not be written; the next scan tries again')
}

/** Returns whether the list may now be overwritten. */
function putDamagedListAside(): boolean {
  const text = localStore.read(REGISTRY_KEY)
  if (text === null || Array.isArray(parseJson(text))) return true
  return localStore.write(`${REGISTRY_KEY}_damaged_${Date.now()}`, text)
}

function isEntry(value: unknown): value is PendingUpload {
  return isRecord(value) && typeof value.id === 'string'
}
