import { desktop } from '@renderer/lib/desktop'
import { deleteBackup, deleteBackupsForSession } from '@renderer/lib/recovery/backups/changes'
import { isNonEmptyText } from '@shared/json'

interface Siblings {
  sessionIds: (string | null | undefined)[]
  backupId?: string | null
  currentUserId: string | null
}

/** Deletes every copy of one recording's sound, or the next scan would offer it again. Another user's stay. */
export async function discardRecoverableSiblings({ sessionIds, backupId, currentUserId }: Siblings): Promise<void> {
  if (backupId) await deleteBackup(backupId)
  for (const sessionId of new Set(sessionIds.filter(isNonEmptyText))) {
    await deleteBackupsForSession(sessionId, currentUserId)
    await desktop.audio.discardBySession(sessionId)
  }
}
