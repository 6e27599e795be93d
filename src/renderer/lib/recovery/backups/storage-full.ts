/*
 * Defines the two ways in which a lack of room is announced, a window event and an error, which
 * carry the same detail in bytes.
 */
import { AppError } from '@shared/errors'

/** Dispatched on the window when a backup found no room. */
export const BACKUP_STORAGE_FULL_EVENT = 'backup:storage-full'

/**
 * Gives listeners on `window` a typed `detail` without a cast.
 */
declare global {
  interface WindowEventMap {
    [BACKUP_STORAGE_FULL_EVENT]: CustomEvent<StorageFullDetail>
  }
}

interface StorageFullDetail {
  currentUsageBytes: number
  incomingBytes: number
  capBytes: number
}

export class BackupStorageFullError extends AppError {
  override readonly name = 'BackupStorageFullError'

  constructor(readonly detail: StorageFullDetail) {
    // Only the message is rounded: 300,000 incoming bytes read as 0MB there, while `detail` keeps
    // the exact number.
    const [used, incoming, cap] = [detail.currentUsageBytes, detail.incomingBytes, detail.capBytes].map((bytes) =>
      Math.round(bytes / 1024 / 1024),
    )
    super(
      'BACKUP_STORAGE_FULL',
      `Local backup storage is full: ${used}MB used + ${incoming}MB incoming exceeds ${cap}MB cap, and no pending-deletion entries are available to evict.`,
    )
  }
}
