/** Changes of a backup that exists. Each one is made in the record first, and then in the registry. */
import { withLock } from '@renderer/lib/locks'
import { isNonEmptyText } from '@shared/json'
import { backupBreadcrumb, isOwnBackup, type PendingUpload } from './entry'
import { deleteRecord, getAllRecords, patchRecord } from './records'
import { changeRegistry, getPendingUploads } from './registry'

/** Keeps a scan from putting back an entry that another window is deleting. */
const LOCK = 'backup-registry'

/**
 * The entries of all accounts, after putting back what the registry has lost: local storage drops writes at a kill,
 * and when two windows write at once. Use this for anything that lists, counts or deletes.
 */
export async function loadPendingUploads(): Promise<PendingUpload[]> {
  try {
    return await withLock(LOCK, restoreLostEntries)
  } catch (error) {
    console.warn('[Backup] The store could not be read; going by the registry:', error)
    return getPendingUploads()
  }
}

/** The cloud has the recording. The sound stays until the library shows it. */
export async function markBackupPendingDeletion(id: string, transcriptId: string, mediaId: string): Promise<void> {
  const entry = await findEntry(id)
  if (!entry) return console.warn('[Backup] markBackupPendingDeletion: no registry entry for id', id)
  await update(entry, { status: 'pending-deletion', transcriptId, mediaId, uploadedAt: Date.now() })
  backupBreadcrumb('backup-entry-flipped-to-pending-deletion', { backupId: id, mediaId, transcriptId })
  console.info('[Backup] The cloud has the recording of', id)
}

export async function setBackupKeepAnyway(id: string, keepAnyway: boolean): Promise<void> {
  const entry = await findEntry(id)
  if (entry) await update(entry, { keepAnyway })
}

/** Gives every entry without an owner to this user, and returns how many there were. */
export async function stampPendingUploadOwner(userId: string | null | undefined): Promise<number> {
  if (!userId) return 0
  const unowned = (await loadPendingUploads()).filter((entry) => !entry.userId)
  for (const entry of unowned) await update(entry, { userId })
  return unowned.length
}

/** The only deletion. */
export async function deleteBackup(id: string): Promise<void> {
  await withLock(LOCK, async () => {
    await deleteRecord(id)
    changeRegistry((entries) => entries.filter((entry) => entry.id !== id))
  })
  backupBreadcrumb('backup-physically-deleted', { backupId: id })
}

/** Goes on after a failure, and returns how many were deleted. */
export async function deleteBackups(entries: PendingUpload[], failure: string): Promise<number> {
  let deleted = 0
  for (const { id } of entries) {
    try {
      await deleteBackup(id)
      deleted++
    } catch (error) {
      console.warn(failure, id, error)
    }
  }
  return deleted
}

/** Leaves the backups of other accounts. Returns how many were deleted. */
export async function deleteBackupsForSession(
  sessionId: string | null | undefined,
  currentUserId?: string | null,
): Promise<number> {
  if (!isNonEmptyText(sessionId)) return 0
  const own = (await loadPendingUploads()).filter(
    (entry) => entry.sessionId === sessionId && isOwnBackup(entry, currentUserId),
  )
  const deleted = await deleteBackups(own, '[Backup] deleteBackupsForSession: delete failed for')
  if (deleted > 0) console.info(`[Backup] Deleted ${deleted} backups of the session`, sessionId)
  return deleted
}

async function findEntry(id: string): Promise<PendingUpload | undefined> {
  return (await loadPendingUploads()).find((entry) => entry.id === id)
}

function update(entry: PendingUpload, changes: Partial<PendingUpload>): Promise<void> {
  return withLock(LOCK, async () => {
    await patchRecord(entry, changes).catch((error) =>
      console.warn('[Backup] Failed to update IDB metadata (non-fatal):', error),
    )
    changeRegistry((entries) => entries.map((each) => (each.id === entry.id ? { ...each, ...changes } : each)))
  })
}

async function restoreLostEntries(): Promise<PendingUpload[]> {
  const copies = new Map((await getAllRecords()).flatMap(({ id, entry }) => (entry ? [[id, entry] as const] : [])))
  const listed = getPendingUploads()
  const lost = [...copies.values()].filter(({ id }) => !listed.some((entry) => entry.id === id))
  const entries = [...listed.map((entry) => withProtections(entry, copies.get(entry.id))), ...lost]
  if (entries.some((entry, index) => entry !== listed[index])) changeRegistry(() => entries)
  return entries
}

/** An owner and the choice to keep must not get lost. A retirement may: the backup then only stays longer. */
function withProtections(entry: PendingUpload, copy: PendingUpload | undefined): PendingUpload {
  const owned = copy?.userId && !entry.userId ? { ...entry, userId: copy.userId } : entry
  return copy?.keepAnyway && !owned.keepAnyway ? { ...owned, keepAnyway: true } : owned
}
