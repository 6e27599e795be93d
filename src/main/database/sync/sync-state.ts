/** Marks of how far this computer has come with the cloud. They are shared by all accounts. */
import type { UserId } from '@shared/ids'
import { type Db, execute, selectValue } from '../statements'

const PULL_CURSOR_KEYS = ['ai_chat_last_sync_at', 'prompts_last_sync_at', 'folders_last_sync_at'] as const

export type PullCursorKey = (typeof PULL_CURSOR_KEYS)[number]

export type SyncStateKey =
  | 'last_sync_time'
  | 'cache_owner'
  | 'integrity_checked_at'
  | 'validation_error_redrive_done'
  | `staging_reconciled:${UserId}`
  | `emptied_trash_read:${UserId}`
  | `account_trash:${UserId}`
  | `local_trash_purged_at:${UserId}`
  | 'trims_swept_at'
  | `local_recordings_ai:${UserId}`
  | `local_cloud_check_after_meeting:${UserId}`
  | `offline_default_sync_level:${UserId}`
  | PullCursorKey

export function readSyncState(db: Db, key: SyncStateKey): string | null {
  return selectValue(db, 'SELECT value FROM sync_state WHERE key = ?', key)
}

export function writeSyncState(db: Db, key: SyncStateKey, value: string): void {
  execute(db, 'INSERT OR REPLACE INTO sync_state (key, value, updated_at) VALUES (?, ?, ?)', key, value, Date.now())
}

export function deleteSyncState(db: Db, key: SyncStateKey): void {
  execute(db, 'DELETE FROM sync_state WHERE key = ?', key)
}

/** The next pull of chats, prompts and folders starts from the beginning. */
export function forgetPullCursors(db: Db): void {
  for (const key of PULL_CURSOR_KEYS) deleteSyncState(db, key)
}

/** Recordings whose rows are gone are listed again from the files that lie here. */
export function forgetStagingReconciled(db: Db): void {
  execute(db, "DELETE FROM sync_state WHERE key GLOB 'staging_reconciled:*'")
}

export function setLastSyncTime(db: Db, timeMs: number): void {
  writeSyncState(db, 'last_sync_time', String(timeMs))
}

/** When the caches were last refreshed. */
export function getLastSyncTime(db: Db): number | null {
  const timeMs = Number.parseInt(readSyncState(db, 'last_sync_time') ?? '', 10)
  return Number.isFinite(timeMs) ? timeMs : null
}

export function markValidationErrorRedriveDone(db: Db): void {
  writeSyncState(db, 'validation_error_redrive_done', 'true')
}

export function hasValidationErrorRedriveRun(db: Db): boolean {
  return readSyncState(db, 'validation_error_redrive_done') === 'true'
}
