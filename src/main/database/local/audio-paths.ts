/** Where the audio of a recording that went to the cloud still lies on this computer. */
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import type { Milliseconds } from '@shared/time/durations'
import { insertRow, replacing } from '../rows'
import { type Db, execute, selectAll, selectValue, selectValues } from '../statements'

export const SCREEN_VIDEO_NAME_SUFFIX = '.screen'

export function upsertLocalAudioPath(db: Db, userId: UserId, serverTranscriptId: string, localAudioPath: string): void {
  if (!serverTranscriptId || !localAudioPath || !userId) {
    throw new Error('upsertLocalAudioPath: serverTranscriptId, localAudioPath, and userId are all required')
  }
  const now = Date.now()
  const row = {
    server_transcript_id: serverTranscriptId,
    user_id: userId,
    local_audio_path: localAudioPath,
    created_at: now,
    updated_at: now,
  }
  insertRow(
    db,
    'local_audio_paths',
    row,
    `(server_transcript_id, user_id) ${replacing('local_audio_path', 'updated_at')}`,
  )
}

export function getLocalAudioPath(db: Db, userId: UserId, serverTranscriptId: string): string | null {
  const sql = 'SELECT local_audio_path FROM local_audio_paths WHERE server_transcript_id = ? AND user_id = ?'
  return selectValue(db, sql, serverTranscriptId, userId)
}

/** When the recording went from here to the cloud. */
export function getArrivalTime(db: Db, userId: UserId, serverTranscriptId: string): Milliseconds | null {
  const sql = 'SELECT created_at FROM local_audio_paths WHERE server_transcript_id = ? AND user_id = ?'
  return selectValue(db, sql, serverTranscriptId, userId)
}

/** The cloud transcript that a local recording became. */
export function findSyncedTranscriptIdForStagingId(db: Db, userId: UserId, stagingId: StagingId): string | null {
  const sql = `
    SELECT server_transcript_id AS id, local_audio_path AS path FROM local_audio_paths
    WHERE user_id = ? AND instr(local_audio_path, ?)`
  const candidates = selectAll<{ id: string; path: string }>(db, sql, userId, stagingId)
  return candidates.find(({ path }) => stagingIdFromLocalAudioPath(path) === stagingId)?.id ?? null
}

export function deleteLocalAudioPath(db: Db, userId: UserId, serverTranscriptId: string): void {
  const sql = 'DELETE FROM local_audio_paths WHERE server_transcript_id = ? AND user_id = ?'
  execute(db, sql, serverTranscriptId, userId)
}

export function listLocalAudioPaths(db: Db, userId: UserId) {
  const sql =
    'SELECT server_transcript_id, local_audio_path, created_at FROM local_audio_paths WHERE user_id = ? ORDER BY created_at'
  return selectAll<{ server_transcript_id: string; local_audio_path: string; created_at: number }>(db, sql, userId)
}

/** Of every account: only for leaving such recordings out of a list. */
export function listSyncedStagingIds(db: Db): Set<string> {
  const paths = selectValues<string>(db, 'SELECT local_audio_path FROM local_audio_paths')
  return new Set(paths.flatMap((path) => stagingIdFromLocalAudioPath(path) ?? []))
}

/** Reads the paths of Windows and of POSIX alike, since a profile can move between them. */
export function stagingIdFromLocalAudioPath(path: string): StagingId | null {
  const stem = (path.split(/[/\\]/).at(-1) ?? '').replace(/(?<=.)\.[^.]*$/, '')
  const isScreenVideo = stem.endsWith(SCREEN_VIDEO_NAME_SUFFIX) && stem !== SCREEN_VIDEO_NAME_SUFFIX
  const id = isScreenVideo ? stem.slice(0, -SCREEN_VIDEO_NAME_SUFFIX.length) : stem
  return id ? asStagingId(id) : null
}
