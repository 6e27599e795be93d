/*
 * Clears the backups at sign-out in a fixed order: owners are stamped first, then the entries are
 * read again, and the disposable ones among them are deleted. The counts go to the console and,
 * unless all are zero, into a breadcrumb.
 */
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { deleteBackups, loadPendingUploads, stampPendingUploadOwner } from './changes'
import { isDisposable } from './entry'

/** What the cloud has goes. What it does not have stays, under the name of the user who leaves. */
export async function cleanupBackupsScoped(currentUserId: string | null | undefined): Promise<void> {
  const stamped = await stampPendingUploadOwner(currentUserId)
  const entries = await loadPendingUploads()
  const disposable = entries.filter(isDisposable)
  const deleted = await deleteBackups(disposable, '[SignOutCleanup] deleteBackup failed for')
  // A failed deletion is in neither count: of five entries with two disposable, one failure gives
  // deleted=1 and preserved=3.
  const preserved = entries.length - disposable.length
  console.info(`[SignOutCleanup] Pending-uploads: stamped=${stamped} deleted=${deleted} preserved=${preserved}`)
  if (stamped + deleted + preserved === 0) return
  addBreadcrumb({
    category: 'auth',
    message: 'sign-out cleanup preserved pending-upload backups',
    level: preserved > 0 ? 'warning' : 'info',
    data: { stamped, deleted, preserved },
  })
}
