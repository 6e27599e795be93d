/**
 * What this computer has of a recording. Until its text has arrived in the account, a row of `offline_pending_sync` says
 * so. Afterwards the link from its cloud id does (`local_audio_paths`): its files stay, under the same staging id.
 */
import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import type { ArrivedRecording, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import {
  findSyncedTranscriptIdForStagingId,
  getLocalAudioPath,
  listLocalAudioPaths,
  stagingIdFromLocalAudioPath,
} from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, listUnfinished } from '@main/database/sync/pending-sync'
import { listUnsentVideos, listWaitingVideos } from '@main/database/sync/video-legs'
import { getOwnFolder, isSafeId } from '@main/files/own-folders'
import type { StagingId, UserId } from '@shared/ids'
import { getStagingPath } from './staging-file'

/**
 * Enough to use the recording's files. With a `server_transcript_id` the account's words, names and title are the ones
 * that count, and there may be no row to change any more: work that changes one takes an `OfflineSyncRow`.
 */
export type RecordingHere = Pick<
  OfflineSyncRow,
  | 'user_id'
  | 'client_staging_id'
  | 'staging_json_path'
  | 'staging_audio_path'
  | 'duration_seconds'
  | 'state'
  | 'server_transcript_id'
  | 'source_filename'
  | 'stt_model_id'
>

export function findRecordingHere(db: Db, userId: UserId, stagingId: StagingId): RecordingHere | null {
  return getSyncRowByStagingId(db, userId, stagingId) ?? findArrived(db, userId, stagingId)
}

/** Any other was made of a file, by a job that goes on by itself. */
export function isLiveRecording({ surface }: Pick<OfflineSyncRow, 'surface'>): boolean {
  return surface === 'meeting-live' || surface === 'live-record'
}

/** The copy here of a cloud transcript. */
export function findCopyOfTranscript(db: Db, userId: UserId, transcriptId: string): RecordingHere | null {
  const stagingId = stagingIdFromLocalAudioPath(getLocalAudioPath(db, userId, transcriptId) ?? '')
  return stagingId && findRecordingHere(db, userId, stagingId)
}

/** Of all the user's recordings in the account, those whose files are still here. */
export async function listArrivedRecordings(
  db: Db,
  userId: UserId,
  folder = getOwnFolder('offline-staging'),
): Promise<ArrivedRecording[]> {
  const links = listLocalAudioPaths(db, userId)
  if (links.length === 0) return []
  const files = new Set(await readdir(folder).catch(() => []))
  const unfinished = new Set([
    ...listUnfinished(db, userId).map((row) => row.client_staging_id),
    ...listWaitingVideos(db, userId),
  ])
  const unsentVideos = new Set(listUnsentVideos(db, userId))
  return links.flatMap(({ server_transcript_id: transcriptId, local_audio_path: path }) => {
    const stagingId = stagingIdFromLocalAudioPath(path)
    if (!stagingId || !files.has(`${stagingId}.json`)) return []
    return {
      transcriptId,
      clientStagingId: stagingId,
      hasMoreToSend: unfinished.has(stagingId),
      hasUnsentVideo: unsentVideos.has(stagingId),
    }
  })
}

function findArrived(db: Db, userId: UserId, stagingId: StagingId): RecordingHere | null {
  const transcriptId = isSafeId(stagingId) && findSyncedTranscriptIdForStagingId(db, userId, stagingId)
  if (!transcriptId) return null
  const jsonPath = getStagingPath(stagingId, '.json')
  if (!existsSync(jsonPath)) return null
  return {
    user_id: userId,
    client_staging_id: stagingId,
    staging_json_path: jsonPath,
    staging_audio_path: getLocalAudioPath(db, userId, transcriptId),
    duration_seconds: null,
    state: 'synced',
    server_transcript_id: transcriptId,
    source_filename: null,
    stt_model_id: null,
  }
}
