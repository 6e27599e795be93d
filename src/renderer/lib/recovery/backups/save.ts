/*
 * Saves the sound of a new recording, with room made for it first. The sound goes into IndexedDB
 * before its entry goes into the registry, so a failed save leaves no entry without a sound. Room
 * is made at two points, before the write by the cap and after it when the disk refuses, and both
 * sacrifice only disposable backups.
 */
import { deleteBackups, loadPendingUploads } from './changes'
import { type BackupSegment, isDisposable, type PendingUpload, retiredAtOf, totalBytesOf } from './entry'
import { putRecord } from './records'
import { changeRegistry, getPendingUploads } from './registry'
import { BACKUP_STORAGE_FULL_EVENT, BackupStorageFullError } from './storage-full'

const MIB = 1024 * 1024

/** Some 70 hours of compressed sound. */
export const STORAGE_CAP_BYTES = 4096 * MIB

const EVICTION_FAILED = '[Backup] Eviction failed for'

/** The sound is on the disk when this resolves. Throws `BackupStorageFullError` when no room can be made. */
export async function saveLocalBackup(
  blob: Blob,
  sessionId: string,
  segments: readonly BackupSegment[],
  userId?: string | null,
): Promise<{ id: string; filename: string }> {
  await makeRoom(blob.size)
  const entry = createEntry(blob.size, sessionId, segments, userId)
  await store(entry, blob)
  // A scan in another window may have found the new record already and listed it. Without the
  // filter it would then be listed twice.
  changeRegistry((entries) => [...entries.filter(({ id }) => id !== entry.id), entry])
  console.info('[Backup] Saved local backup:', entry.id, `${(blob.size / MIB).toFixed(2)} MB`)
  return { id: entry.id, filename: entry.filename }
}

function createEntry(
  sizeBytes: number,
  sessionId: string,
  segments: readonly BackupSegment[],
  userId?: string | null,
): PendingUpload {
  const createdAt = Date.now()
  // The random part can be short: 0.5 is "0.i" in base 36, which gives "i" and is padded to
  // "i00000".
  const id = `rec_${createdAt}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`
  return {
    id,
    filename: `${id}.wav`,
    createdAt,
    sizeBytes,
    sessionId,
    segments: segments.map(({ start, end, text, turnOrder, isFormatted }) => ({
      start,
      end,
      text,
      turnOrder,
      isFormatted,
    })),
    status: 'pending-upload',
    ...(userId && { userId }),
  }
}

/** Evicts the oldest backups that the cloud has, and none at all when even that would not be enough. */
async function makeRoom(incomingBytes: number): Promise<void> {
  const entries = await loadPendingUploads()
  // With 4000 MiB stored and 200 coming in, 104 are too many. Two disposable backups of 60 each
  // bring that to 44 and then to -16, so both go and a third would stay.
  let excessBytes = totalBytesOf(entries) + incomingBytes - STORAGE_CAP_BYTES
  const evicted: PendingUpload[] = []
  for (const entry of entries.filter(isDisposable).sort((a, b) => retiredAtOf(a) - retiredAtOf(b))) {
    if (excessBytes <= 0) break
    evicted.push(entry)
    excessBytes -= entry.sizeBytes
  }
  if (excessBytes > 0) throw reportStorageFull(incomingBytes)
  // A deletion that fails is only logged, and the save goes on.
  await deleteBackups(evicted, EVICTION_FAILED)
}

/** The disk can be full long before the cap is reached. */
async function store(entry: PendingUpload, blob: Blob): Promise<void> {
  try {
    await putRecord(entry, blob)
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'QuotaExceededError')) throw error
    // The error does not tell how much room is lacking, so all disposable backups go at once.
    const evicted = await deleteBackups((await loadPendingUploads()).filter(isDisposable), EVICTION_FAILED)
    // This ends the recursion: each further attempt has been paid for with at least one deleted
    // backup.
    if (evicted === 0) throw reportStorageFull(blob.size)
    await store(entry, blob)
  }
}

function reportStorageFull(incomingBytes: number): BackupStorageFullError {
  const detail = { currentUsageBytes: totalBytesOf(getPendingUploads()), incomingBytes, capBytes: STORAGE_CAP_BYTES }
  window.dispatchEvent(new CustomEvent(BACKUP_STORAGE_FULL_EVENT, { detail }))
  return new BackupStorageFullError(detail)
}
