import type { StagingId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import type { IpcErrorCode, IpcFailure, IpcResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/cloud-requests'

export type CloudSyncLevel = Exclude<SyncLevel, 'local'>

/** How many of the recordings were taken, and why the others were not. */
export interface BulkSyncReceipt {
  queued: number
  /** They keep their place and their level. */
  alreadyQueued: number
  /** Or bound for it. */
  alreadyInCloud: number
  notFound: number
}

export interface SyncedRecording {
  clientStagingId: StagingId
  serverTranscriptId: string
  serverMediaId: string | null
  /** The words have arrived, and the sound is still to follow. */
  mediaPending: boolean
}

/** After `FLUSH_TIMED_OUT` the sync goes on. `STOPPED` by the person. */
type SyncNowRefusal = 'FLUSH_TIMED_OUT' | 'STOPPED' | 'ALREADY_SYNCING' | 'ALREADY_SYNCED' | 'SYNC_FAILED'

export interface SyncNowFailure extends IpcFailure<IpcErrorCode | SyncNowRefusal> {
  /** Of the service's answer, after `SYNC_FAILED`. */
  status?: number
  syncErrorCode?: string
}

export interface SyncAllOutcome {
  attempted: number
  succeeded: number
  failed: number
  failures: { clientStagingId: StagingId; code: string; error: string }[]
}

/** The part of `offline.queue` that sends recordings of this computer to the cloud when the person asks for it. */
export const cloudRequests = {
  /** Only while nothing has been sent. The recording then stays on this computer. */
  stopCloudSync: request<(clientStagingId: StagingId) => IpcResult<{ scopeFlipsCleared: number }, 'ALREADY_SENDING'>>(
    'offline:queue:stop-cloud-sync',
  ),
  /** Returns when the recording has arrived. Without a level, one that was to stay here goes with its sound. */
  syncToCloudNow: request<
    (
      clientStagingId: StagingId,
      name?: string | null,
      level?: CloudSyncLevel,
    ) => ({ ok: true } & SyncedRecording) | SyncNowFailure
  >('offline:queue:sync-to-cloud-now'),
}

/** The part of `offline.queue` that sends many of them, one after the other. The run survives a restart. */
export const bulkSync = {
  /** Reads the first 1,000 items. The run that they join is `bulk` of the queue's snapshot. */
  bulkSyncEnqueue: request<(run: z.infer<typeof schemas.bulkSync>) => IpcResult<BulkSyncReceipt>>(
    'offline:queue:bulk-sync-enqueue',
  ),
  bulkSyncControl: request<(action: z.infer<typeof schemas.bulkSyncAction>) => IpcResult<{ changed: number }>>(
    'offline:queue:bulk-sync-control',
  ),
  /** Sends everything that is kept here, at the default level. Returns when the run has ended. */
  syncAllLocal: request<() => IpcResult<SyncAllOutcome>>('offline:queue:sync-all-local'),
}
