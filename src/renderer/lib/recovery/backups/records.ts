/** The sound of each backup, in IndexedDB. Every function rejects when the store fails. */
import { ObjectStore } from '@renderer/lib/object-store'
import type { PendingUpload } from './entry'

interface BackupRecord {
  id: string
  blob: Blob
  createdAt: number
  sessionId: string
  mediaId: string
  /** A copy of the registry's entry, from which a lost one is put back. */
  entry?: PendingUpload
}

const STORE = 'recordings'

const records = new ObjectStore('quorvel-backups', STORE, 2, (database, upgrade) => {
  const store = database.objectStoreNames.contains(STORE)
    ? upgrade.objectStore(STORE)
    : database.createObjectStore(STORE, { keyPath: 'id' })
  for (const name of ['mediaId', 'sessionId']) store.createIndex(name, name)
})

export async function putRecord(entry: PendingUpload, blob: Blob): Promise<void> {
  const { id, createdAt, sessionId } = entry
  await records.write((store) =>
    store.put({ id, blob, createdAt, sessionId, mediaId: '', entry } satisfies BackupRecord),
  )
}

/** A missing record is left alone. */
export async function patchRecord(entry: PendingUpload, changes: Partial<PendingUpload>): Promise<void> {
  await records.write((store) => {
    const reading: IDBRequest<BackupRecord | undefined> = store.get(entry.id)
    reading.onsuccess = () => {
      if (!reading.result) return
      const changed = { ...(reading.result.entry ?? entry), ...changes }
      store.put({ ...reading.result, mediaId: changed.mediaId ?? '', entry: changed })
    }
    return reading
  })
}

export function getRecord(id: string): Promise<BackupRecord | undefined> {
  return records.read((store) => store.get(id))
}

export function getRecordsOfSession(sessionId: string): Promise<BackupRecord[]> {
  return records.read((store) => store.index('sessionId').getAll(sessionId))
}

/** Reads no sound: a blob is only a handle. */
export function getAllRecords(): Promise<BackupRecord[]> {
  return records.read((store) => store.getAll())
}

export async function getRecordIds(): Promise<string[]> {
  return (await records.read((store) => store.getAllKeys())).filter((key) => typeof key === 'string')
}

export function deleteRecord(id: string): Promise<void> {
  return records.write((store) => store.delete(id))
}
