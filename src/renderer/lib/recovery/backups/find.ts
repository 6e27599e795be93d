import { loadPendingUploads } from './changes'
import { getBackupStatus, isOwnBackup, type PendingUpload } from './entry'
import { getRecord, getRecordIds, getRecordsOfSession } from './records'
import { getPendingUploads } from './registry'

export async function getBackupAudio(id: string): Promise<Blob | null> {
  return (await getRecord(id))?.blob ?? null
}

/** The newest backup of the session that is not empty. Rejects when the store cannot be read, which never means "no sound". */
export async function getBackupAudioBySessionId(
  sessionId: string,
  currentUserId?: string | null,
): Promise<{ blob: Blob; id: string } | null> {
  const foreignIds = getPendingUploads().flatMap((entry) => (isOwnBackup(entry, currentUserId) ? [] : entry.id))
  const [newest] = (await getRecordsOfSession(sessionId))
    .filter(
      ({ id, blob, entry = {} }) => blob.size > 0 && isOwnBackup(entry, currentUserId) && !foreignIds.includes(id),
    )
    .sort((a, b) => b.createdAt - a.createdAt)
  return newest ? { blob: newest.blob, id: newest.id } : null
}

/** The newest backup of the session that the cloud does not have yet. */
export async function findBackupIdBySessionId(
  sessionId: string | null | undefined,
  currentUserId?: string | null,
): Promise<string | null> {
  if (!sessionId) return null
  return (await listUnsent(currentUserId)).findLast((entry) => entry.sessionId === sessionId)?.id ?? null
}

/** Null means unknown, never none. */
export async function getExistingBackupBlobIds(): Promise<Set<string> | null> {
  try {
    return new Set(await getRecordIds())
  } catch (error) {
    console.warn('[Backup] getExistingBackupBlobIds failed; presence unknown', error)
    return null
  }
}

/** Oldest first. */
export async function listUnsent(currentUserId?: string | null): Promise<PendingUpload[]> {
  return (await loadPendingUploads())
    .filter((entry) => getBackupStatus(entry) === 'pending-upload' && isOwnBackup(entry, currentUserId))
    .sort((a, b) => a.createdAt - b.createdAt)
}
