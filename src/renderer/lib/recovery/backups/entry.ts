import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import type { Breadcrumb } from '@shared/breadcrumb'

type BackupStatus = 'pending-upload' | 'pending-deletion'

export interface BackupSegment {
  start: number
  end: number
  text: string
  turnOrder?: number
  isFormatted?: boolean
}

/** Describes the copy of a cloud recording that this computer keeps until the cloud has it. */
export interface PendingUpload {
  id: string
  filename: string
  createdAt: number
  sizeBytes: number
  sessionId: string
  segments: BackupSegment[]
  status?: BackupStatus
  /** Without one, the entry belongs to whoever is signed in. */
  userId?: string
  transcriptId?: string
  mediaId?: string
  uploadedAt?: number
  /** The person's choice: nothing deletes it by itself. */
  keepAnyway?: boolean
}

export function getBackupStatus({ status }: PendingUpload): BackupStatus {
  return status ?? 'pending-upload'
}

/** Without a current user, no entry is anybody else's. */
export function isOwnBackup({ userId }: Pick<PendingUpload, 'userId'>, currentUserId?: string | null): boolean {
  return !userId || !currentUserId || userId === currentUserId
}

/** Only such a backup is ever deleted for age or space: the cloud has its recording. */
export function isDisposable(entry: PendingUpload): boolean {
  return getBackupStatus(entry) === 'pending-deletion' && !entry.keepAnyway
}

export function retiredAtOf({ uploadedAt, createdAt }: PendingUpload): number {
  return uploadedAt ?? createdAt
}

export function totalBytesOf(entries: PendingUpload[]): number {
  return entries.reduce((total, { sizeBytes }) => total + (sizeBytes || 0), 0)
}

export function backupBreadcrumb(type: string, data: Breadcrumb['data'], level: Breadcrumb['level'] = 'info'): void {
  addBreadcrumb({ category: 'recording.backup', message: type, level, data })
}
