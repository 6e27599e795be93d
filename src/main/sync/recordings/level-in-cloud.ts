/** The level of a recording that the cloud has. Each of the person's computers may change it. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { enqueueScopeFlipBatch, listUnsentScopeFlips } from '@main/database/sync/cloud-sync-queue'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { adoptSyncScope } from '@main/database/sync/pending-sync-levels'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import type { SyncScope } from '@shared/cloud/transcripts'
import type { UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { findCloudCopy } from './leftovers'
import type { RecordingRequests } from './requests'

/** What was changed here counts until the cloud has taken it. */
export function isLevelUnsent(db: Db, userId: UserId, transcriptId: string): boolean {
  return listUnsentScopeFlips(db, userId).some(({ payload_json }) => payload_json.includes(transcriptId))
}

/** Tells the cloud of a level that was changed while the recording was on its way there. */
export function tellLevel(db: Db, rowId: string, transcriptId: string, fromScope: SyncScope): void {
  const row = getSyncRow(db, rowId)
  if (!row || row.sync_scope === normalizeSyncLevel(fromScope)) return
  const flip = { resourceType: 'transcript', resourceId: transcriptId, fromScope, toScope: row.sync_scope } as const
  enqueueScopeFlipBatch(db, row.user_id, [flip])
}

/** Takes over a level that was changed on another computer. To be asked before each longer request. */
export async function followLevel(db: Db, { id }: OfflineSyncRow, requests: RecordingRequests): Promise<void> {
  const row = getSyncRow(db, id)
  const transcriptId = row?.server_transcript_id
  if (!transcriptId || isLevelUnsent(db, row.user_id, transcriptId)) return
  const copy = await findCloudCopy(row, requests)
  // The person may have changed it here meanwhile.
  const isCurrent = getSyncRow(db, id)?.sync_scope === row.sync_scope && !isLevelUnsent(db, row.user_id, transcriptId)
  if (!copy || !isCurrent) return
  if (adoptSyncScope(db, row.user_id, row.client_staging_id, normalizeSyncLevel(copy.syncScope))) {
    emitLocalRecordingsChanged()
  }
}
