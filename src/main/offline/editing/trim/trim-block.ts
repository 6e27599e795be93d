import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { TrimBlock } from '@bridge/namespaces/offline/trim'
import { isCloudBound } from '@main/database/sync/pending-sync'
import type { BusyRecordings } from '@main/offline/recordings/busy'

export const BLOCK_TEXTS: Record<TrimBlock, string> = {
  NOT_LOCAL: 'This recording is in the cloud',
  PROCESSING: 'This recording is still being finished',
  SYNCING: 'This recording is on its way to the cloud',
  NOT_SAVED: 'This recording is still being saved',
  BUSY: 'This recording is being changed. Try again in a moment.',
}

/** Why a recording can't be trimmed now. Null when it can. */
export function trimBlockReason(row: OfflineSyncRow, busy: BusyRecordings): TrimBlock | null {
  if (row.server_transcript_id) return 'NOT_LOCAL'
  if (row.state === 'enriching') return 'PROCESSING'
  if (row.state === 'uploading' || row.audio_media_id || row.media_upload_pending) return 'SYNCING'
  if (isCloudBound(row)) return row.state === 'synced' ? 'NOT_LOCAL' : 'SYNCING'
  if (row.state !== 'synced') return 'NOT_SAVED'
  return busy.reasonFor(row.client_staging_id) ? 'BUSY' : null
}
