import { randomUUID } from 'node:crypto'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { LivePart, LivePartResult } from '@shared/cloud/finalize'

/** One copy of a streaming session's sound. A save that starts over makes another. */
export interface LiveUpload {
  id: string
  key: string
  contentType: string
}

export function insertLiveUpload(store: Store, streamingSessionId: string, key: string, contentType: string) {
  const upload: LiveUpload = { id: randomUUID(), key, contentType }
  store.run(
    `INSERT INTO live_uploads (id, streaming_session_id, storage_path, content_type)
     VALUES (:id, :streamingSessionId, :key, :contentType)`,
    { ...upload, streamingSessionId },
  )
  return upload
}

export function requireLiveUpload(store: Store, streamingSessionId: string, id: string): LiveUpload {
  return requireUploadBy('id', store, streamingSessionId, id)
}

export function requireLiveUploadAt(store: Store, streamingSessionId: string, storagePath: string): LiveUpload {
  return requireUploadBy('storage_path', store, streamingSessionId, storagePath)
}

function requireUploadBy(column: 'id' | 'storage_path', store: Store, streamingSessionId: string, value: string) {
  const sql = `
    SELECT id, storage_path AS key, content_type AS contentType FROM live_uploads
    WHERE streaming_session_id = ? AND ${column} = ?`
  const upload = store.get<LiveUpload>(sql, streamingSessionId, value)
  if (!upload) throw notFound('Upload')
  return upload
}

export function deleteLiveUploads(store: Store, streamingSessionId: string): void {
  store.run('DELETE FROM live_uploads WHERE streaming_session_id = ?', streamingSessionId)
}

/** For a recording whose computer never ended the upload: its largest copy, up to the first part that is missing. */
export async function assembleWhatArrived(
  storage: ObjectStorage,
  store: Store,
  streamingSessionId: string,
): Promise<LiveUpload | null> {
  const sql = `
    SELECT id, storage_path AS key, content_type AS contentType FROM live_uploads WHERE streaming_session_id = ?`
  const copies = await Promise.all(
    store.all<LiveUpload>(sql, streamingSessionId).map(async (upload) => {
      const parts = (await storage.listParts(upload.id)).filter(({ partNumber }, index) => partNumber === index + 1)
      const assembledBytes = await storage.sizeOf(upload.key)
      return { upload, parts, sizeBytes: assembledBytes ?? parts.reduce((sum, part) => sum + part.sizeBytes, 0) }
    }),
  )
  const [largest] = copies.filter(({ sizeBytes }) => sizeBytes > 0).sort((a, b) => b.sizeBytes - a.sizeBytes)
  if (!largest) return null
  await storage.assemble(largest.upload.id, largest.upload.key, largest.parts)
  return largest.upload
}

/** Refuses unless every part from 1 to the last is named, and held with that ETag. May be repeated. */
export async function assembleLiveUpload(
  storage: ObjectStorage,
  { id, key }: LiveUpload,
  { parts, expectedParts = 0 }: { parts: LivePart[]; expectedParts?: number },
): Promise<void> {
  const named = new Map(parts.map(({ partNumber, ETag }) => [partNumber, ETag]))
  const held = (await storage.listParts(id)).filter(({ partNumber, ETag }) => named.get(partNumber) === ETag)
  if ((await storage.sizeOf(key)) !== null) return
  const heldNumbers = new Set(held.map(({ partNumber }) => partNumber))
  const results = Array.from({ length: Math.max(expectedParts, ...named.keys()) }, (_, index) => index + 1)
    .filter((partNumber) => !heldNumbers.has(partNumber))
    .map((partNumber): LivePartResult => ({ fileType: 'audio', success: false, partNumber }))
  if (results.length > 0) throw new Refusal(409, 'PARTS_MISSING', 'Storage lacks parts of the sound', { results })
  await storage.assemble(id, key, held)
}
