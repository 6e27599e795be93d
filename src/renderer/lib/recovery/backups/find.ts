import { desktop, isUnserved } from '@renderer/lib/desktop'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { MINUTE } from '@shared/time/durations'
import { loadPendingUploads } from './changes'
import { getBackupStatus, isOwnBackup, type PendingUpload, totalBytesOf } from './entry'
import { getRecord, getRecordIds, getRecordsOfSession } from './records'
import { getPendingUploads } from './registry'

/** A younger backup is most likely still being sent. */
const ORPHAN_PENDING_UPLOAD_AGE_MS = 10 * MINUTE

interface OrphanedBackups {
  count: number
  totalSizeBytes: number
  earliestCreatedAt: number
  /** Oldest first. */
  entries: PendingUpload[]
}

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

export async function scanOrphanedBackups(
  now = Date.now(),
  currentUserId?: string | null,
): Promise<OrphanedBackups | null> {
  const entries = (await listUnsent(currentUserId)).filter(
    ({ keepAnyway, createdAt }) => !keepAnyway && now - createdAt >= ORPHAN_PENDING_UPLOAD_AGE_MS,
  )
  const [earliest] = entries
  if (!earliest) return null
  return {
    count: entries.length,
    totalSizeBytes: totalBytesOf(entries),
    earliestCreatedAt: earliest.createdAt,
    entries,
  }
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

/** Whether a backup or a WAV may still hold the sound. A fault counts as yes. */
export async function hasRecoverableAudioForSession({
  backupId,
  recoveryKey,
  currentUserId,
}: {
  backupId?: string | null
  recoveryKey?: string | null
  currentUserId?: string | null
}): Promise<boolean> {
  const layers = [
    async () => backupId && (await getBackupAudio(backupId))?.size,
    async () => recoveryKey && getBackupAudioBySessionId(recoveryKey, currentUserId),
    async () => recoveryKey && ((await desktop.audio.recoverForSession(recoveryKey))?.length ?? 0) > WAV_HEADER_BYTES,
  ]
  for (const [index, hasAudio] of layers.entries()) {
    try {
      if (await hasAudio()) return true
    } catch (error) {
      if (isUnserved(error)) continue
      console.warn(`[Backup] hasRecoverableAudioForSession: layer ${index + 1} threw`, recoveryKey, error)
      return true
    }
  }
  return false
}

/** Oldest first. */
export async function listUnsent(currentUserId?: string | null): Promise<PendingUpload[]> {
  return (await loadPendingUploads())
    .filter((entry) => getBackupStatus(entry) === 'pending-upload' && isOwnBackup(entry, currentUserId))
    .sort((a, b) => a.createdAt - b.createdAt)
}
