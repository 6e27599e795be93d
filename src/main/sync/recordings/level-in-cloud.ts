/** The level of a recording that the cloud has. Each of the person's computers may change it. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { CloudError, type CloudRequest, requestCloud } from '@main/cloud/client'
import { namesPrivateRecording, patchCachedTranscriptSyncScope } from '@main/database/cache/cached-transcripts'
import type { Db } from '@main/database/statements'
import {
  enqueueScopeFlipBatch,
  hasSentScopeFlipSince,
  listUnsentScopeFlips,
} from '@main/database/sync/cloud-sync-queue'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { adoptSyncScope } from '@main/database/sync/pending-sync-levels'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import type { SyncScope, TranscriptListItem, TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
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
  const copy = await findCloudCopy(row.client_staging_id, { transcriptId }, requests)
  // The person may have changed it here meanwhile.
  const isCurrent = getSyncRow(db, id)?.sync_scope === row.sync_scope && !isLevelUnsent(db, row.user_id, transcriptId)
  if (!copy || !isCurrent) return
  if (adoptSyncScope(db, row.user_id, row.client_staging_id, normalizeSyncLevel(copy.syncScope))) {
    emitLocalRecordingsChanged()
  }
}

/**
 * Whether the recording is private by now. The list of recordings here may be days old, and another computer may have
 * changed the level since, so the cloud is asked. Rejects when it does not answer.
 */
export async function isPrivateByNow(
  db: Db,
  userId: UserId,
  transcriptId: string,
  signal: AbortSignal,
): Promise<boolean> {
  const isPrivateHere = () => namesPrivateRecording(db, userId, [transcriptId])
  if (isPrivateHere() || isLevelUnsent(db, userId, transcriptId)) return isPrivateHere()
  const askedAt = Date.now()
  const copy = await findTranscript(transcriptId, { owner: userId, signal })
  const isPrivate = copy !== null && normalizeSyncLevel(copy.syncScope) === 'local'
  // The person may have changed it here meanwhile.
  const isCurrent = !isLevelUnsent(db, userId, transcriptId) && !hasSentScopeFlipSince(db, userId, askedAt)
  if (isPrivate && isCurrent) patchCachedTranscriptSyncScope(db, userId, transcriptId, 'local')
  return isPrivate || isPrivateHere()
}

/**
 * A long recording's detail has megabytes of words, the list has none. But the list leaves out the Trash, and a service
 * that does not look for one id gives another recording.
 */
async function findTranscript(transcriptId: string, request: CloudRequest): Promise<TranscriptListItem | null> {
  const [path, id] = ['/api/v1/protected/transcripts', encodeURIComponent(transcriptId)] as const
  const { transcripts } = (await requestCloud(`${path}?id=${id}&limit=1`, request)) as TranscriptsPage
  const listed = transcripts.find((transcript) => transcript.id === transcriptId)
  if (listed) return listed
  try {
    return ((await requestCloud(`${path}/${id}`, request)) as TranscriptReply).transcript
  } catch (error) {
    if (error instanceof CloudError && error.status === 404) return null
    throw error
  }
}
