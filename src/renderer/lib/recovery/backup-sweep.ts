/** Deletes the backups that have done their job. One that the cloud does not have is never among them. */
import { fetchWithAuth } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { deleteBackups, loadPendingUploads } from '@renderer/lib/recovery/backups/changes'
import {
  backupBreadcrumb,
  isDisposable,
  isOwnBackup,
  type PendingUpload,
  retiredAtOf,
} from '@renderer/lib/recovery/backups/entry'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { errorMessage } from '@shared/errors'
import { HOUR } from '@shared/time/durations'

/** How long the copy of a recording stays here at most once the cloud has it. */
export const PENDING_DELETION_MAX_AGE_MS = 72 * HOUR

const BACKSTOP_BREADCRUMB = 'backup-30d-timeout-about-to-fire'

interface BackstopReport {
  userId: string
  backupId: string
  mediaId: string | null
  ageMs: number
  reason: string
}

/** After each read of the cloud's list. Returns how many were deleted. */
export async function reconcileBackupsAgainstVisibleList(visibleMediaIds: ReadonlySet<string>): Promise<number> {
  let deleted = 0
  for (const entry of (await loadPendingUploads()).filter(isDisposable)) {
    const isVisible = entry.mediaId !== undefined && visibleMediaIds.has(entry.mediaId)
    if (!isVisible && !isStale(entry)) continue
    if (!isVisible) reportNeverVisible(entry)
    if ((await deleteBackups([entry], '[Backup] Reconciler delete failed for')) === 0) continue
    deleted++
    console.info('[Backup] Reconciler deleted', entry.id, isVisible ? '(transcript visible)' : '(>72h timeout)')
  }
  return deleted
}

/** Never rejects. */
async function reportBackstopFired(report: BackstopReport): Promise<void> {
  const { userId: _, ...data } = report
  backupBreadcrumb(BACKSTOP_BREADCRUMB, data, 'warning')
  try {
    await fetchWithAuth(apiPath`/observability/backup-backstop-fired`, { method: 'POST', body: JSON.stringify(data) })
  } catch (error) {
    const message = errorMessage(error)
    console.warn('[Backup] reportBackstopFired POST failed (non-fatal):', message)
    backupBreadcrumb(BACKSTOP_BREADCRUMB, { ...data, postFailed: true, errorMessage: message.slice(0, 200) }, 'warning')
  }
}

/** Another account's recording is never in this user's list, which is no fault. */
function reportNeverVisible(entry: PendingUpload): void {
  const userId = getCurrentUserId()
  if (!userId || !isOwnBackup(entry, userId)) return
  const { id: backupId, mediaId = null } = entry
  void reportBackstopFired({ userId, backupId, mediaId, ageMs: ageOf(entry), reason: 'backstop_30d_timeout' })
}

function isStale(entry: PendingUpload): boolean {
  return ageOf(entry) > PENDING_DELETION_MAX_AGE_MS
}

function ageOf(entry: PendingUpload): number {
  return Date.now() - retiredAtOf(entry)
}
