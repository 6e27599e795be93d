import { existsSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { DeletedRecording, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { eraseDeletedRows } from '@main/database/erase'
import {
  deleteLocalAudioPath,
  findSyncedTranscriptIdForStagingId,
  getLocalAudioPath,
  listLocalAudioPaths,
  stagingIdFromLocalAudioPath,
} from '@main/database/local/audio-paths'
import { forgetCloudRecording, forgetLocalRecording } from '@main/database/local/forget-recording'
import { type Db, transaction } from '@main/database/statements'
import { enqueueTrashOfCopy } from '@main/database/sync/cloud-sync-queue'
import { getRecordingOwnerId, getSyncRowByStagingId, hasTrace } from '@main/database/sync/pending-sync'
import { getOwnFolder } from '@main/files/own-folders'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { recordingNotFound } from '@main/offline/recordings/for-recording'
import { findRecordingHere } from '@main/offline/recordings/here'
import { isFileOfRecording } from '@main/offline/recordings/staging-file'
import { withStagingLock } from '@main/offline/recordings/staging-lock'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { readStrandedRecording } from '@main/offline/recordings/stranded'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { refusal } from '@shared/results'

const log = createLogger('local-trash')

/** On Windows a virus scanner may hold a file for a moment. Only the recursive way waits for it. */
const HELD_FOR_A_MOMENT = { recursive: true, force: true, maxRetries: 5 }

export const SYNCING = refusal('SYNCING', 'This recording is syncing to the cloud')

/** Whatever the library lists of this computer: a recording, in the Trash or not, or a meeting that was never saved. */
export async function deleteListedRecording(recordings: LocalRecordings, db: Db, userId: UserId, stagingId: StagingId) {
  const row = getSyncRowByStagingId(db, userId, stagingId)
  if (row) return deleteLocalRowForever(recordings, db, row)
  // It may have arrived in the account since the page read its list.
  const isHere = findRecordingHere(db, userId, stagingId) ?? (await readStrandedRecording(db, userId, stagingId))
  return isHere ? deleteFilesAndRows(db, userId, stagingId) : recordingNotFound(stagingId)
}

export async function deleteTrashedLocalRecordingForever(recordings: LocalRecordings, db: Db, row: OfflineSyncRow) {
  if (row.trashed_at === null) return refusal('NOT_IN_TRASH', 'Move the recording to Trash first')
  const result = await deleteLocalRowForever(recordings, db, row)
  if ('filesDeleted' in result) log.info(`deleted ${row.client_staging_id} forever from Trash on this computer`)
  return result
}

export async function deleteLocalRowForever({ busy, events }: LocalRecordings, db: Db, row: OfflineSyncRow) {
  if (row.state === 'uploading') return SYNCING
  return busy.whileClaimed(row.client_staging_id, 'delete', () => {
    events.emit('deleting', row)
    return deleteFilesAndRows(db, row.user_id, row.client_staging_id)
  })
}

/** What has stayed here of a recording that went to the cloud, once it is deleted there. */
export async function deleteFilesOfCloudRecording(db: Db, userId: UserId, transcriptId: string): Promise<void> {
  const stagingId = stagingIdFromLocalAudioPath(getLocalAudioPath(db, userId, transcriptId) ?? '')
  if (!stagingId) return
  await withStagingLock(stagingId, async () => {
    // The person may just have opened it, which lists it here again.
    if (!getLocalAudioPath(db, userId, transcriptId)) return
    const isStillArriving = getSyncRowByStagingId(db, userId, stagingId)?.server_transcript_id === transcriptId
    const isInCloudAgain = listLocalAudioPaths(db, userId).some(
      (link) =>
        link.server_transcript_id !== transcriptId && stagingIdFromLocalAudioPath(link.local_audio_path) === stagingId,
    )
    // The same file has been transcribed here once more, and its files are that recording's by now.
    if (isInCloudAgain || (!isStillArriving && getRecordingOwnerId(db, stagingId))) {
      deleteLocalAudioPath(db, userId, transcriptId)
    } else await deleteLocked(db, userId, stagingId, { isGoneFromCloud: true })
  })
}

function deleteFilesAndRows(db: Db, userId: UserId, stagingId: StagingId): Promise<DeletedRecording> {
  return withStagingLock(stagingId, () => deleteLocked(db, userId, stagingId, { isGoneFromCloud: false }))
}

/**
 * The files go first: when one cannot be deleted, the recording stays listed and can be deleted again. They are found by
 * their names, so a path of the row that lies outside the staging folder is never touched.
 */
async function deleteLocked(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  { isGoneFromCloud }: { isGoneFromCloud: boolean },
): Promise<DeletedRecording> {
  const files = [
    ...(await listFiles(getOwnFolder('offline-staging'), stagingId)),
    ...(await listFiles(getOwnFolder('sync-video'), stagingId)),
  ]
  for (const path of files) await rm(path, HELD_FOR_A_MOMENT)
  const row = getSyncRowByStagingId(db, userId, stagingId)
  // Its sync may have come to its end at this very moment.
  const transcriptId = findSyncedTranscriptIdForStagingId(db, userId, stagingId)
  const mayHaveCopy = transcriptId !== null || (row !== null && hasTrace(row))
  transaction(db, () => {
    forgetLocalRecording(db, userId, stagingId)
    if (transcriptId) {
      // What was said and read about it has had this id since it arrived.
      forgetCloudRecording(db, userId, transcriptId)
      deleteLocalAudioPath(db, userId, transcriptId)
    }
    const copy = transcriptId ? { transcriptId } : { sentBy: row?.id }
    if (mayHaveCopy && !isGoneFromCloud) enqueueTrashOfCopy(db, userId, stagingId, copy)
  })
  eraseDeletedRows(db)
  emitLocalRecordingsChanged()
  return { clientStagingId: stagingId, filesDeleted: files.length }
}

async function listFiles(folder: string, stagingId: StagingId): Promise<string[]> {
  const names = existsSync(folder) ? await readdir(folder) : []
  return names.filter((name) => isFileOfRecording(name, stagingId)).map((name) => join(folder, name))
}
