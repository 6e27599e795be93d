import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'

/** For the areas that work on recordings. Each event carries the row as it was before. */
export interface LocalRecordingEvents {
  /** Skip a summary that is still to come. */
  trashed: [row: OfflineSyncRow]
  restored: [row: OfflineSyncRow]
  /** The recording is about to be deleted for good: stop its jobs, and store nothing more of it. */
  deleting: [row: OfflineSyncRow]
  /** A meeting has its screen video. Not `isNew` when it had it before. */
  'video-attached': [row: OfflineSyncRow, isNew: boolean]
  /** The person gave a speaker a new name. */
  'speaker-named': [row: OfflineSyncRow, label: string, name: string]
}
