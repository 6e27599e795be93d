import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { OwnPath } from '@main/files/own-folders'
import { findStagingMedia, findTranscriptMedia } from '@main/offline/recordings/audio/find-media'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import type { StagingId, UserId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'
import { listSyncedRecordingsWithStaging } from '../recordings/speaker-names'

export interface ImprovableRecording {
  clientStagingId: StagingId
  userId: UserId
  stagingJsonPath: string
  /** Null when its sound is not on this computer. */
  audioPath: OwnPath | null
  durationSec: Seconds
  name: string | null
  /** Its copy in the cloud. */
  cloudTranscriptId: string | null
}

/** One of the user's recordings, whether it is still to go to the cloud or has arrived. Null without its transcript file. */
export async function resolveCloudImproveRecording(
  db: Db,
  userId: UserId,
  clientStagingId: StagingId,
): Promise<ImprovableRecording | null> {
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (row?.trashed_at) return null
  const synced = row
    ? null
    : listSyncedRecordingsWithStaging(db, userId).find((each) => each.clientStagingId === clientStagingId)
  const stagingJsonPath = row?.staging_json_path ?? synced?.stagingJsonPath
  if (!stagingJsonPath) return null
  const file = await readStagingFile(stagingJsonPath, clientStagingId).catch(() => null)
  if (!file) return null

  const cloudTranscriptId = row?.server_transcript_id ?? findSyncedTranscriptIdForStagingId(db, userId, clientStagingId)
  const kept = cloudTranscriptId ? findTranscriptMedia(db, userId, cloudTranscriptId) : null
  const located = {
    user_id: userId,
    client_staging_id: clientStagingId,
    staging_json_path: stagingJsonPath,
    // Beside a meeting's film lies its first sound, which a trim leaves whole and a search would find.
    staging_audio_path: row?.staging_audio_path ?? kept,
  }
  return {
    clientStagingId,
    userId,
    stagingJsonPath,
    audioPath: findStagingMedia(db, located),
    durationSec: durationOf(file, row?.duration_seconds),
    name: file.title?.trim() || nameFromFile(row?.source_filename),
    cloudTranscriptId,
  }
}

function durationOf({ durationSeconds, segments }: StagingTranscript, ofRow: number | null | undefined): Seconds {
  return [ofRow, durationSeconds, ...segments.map(({ end }) => end)].reduce<number>(
    (longest, length) => (Number.isFinite(length) ? Math.max(longest, length ?? 0) : longest),
    0,
  )
}
