/** The recent screen recordings, each in its true state. */
import { getDatabase } from '@main/database/connection'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getRecentSessions, getSessionsByStatus, updateSession } from '@main/database/uploads/recording-sessions'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { hasBytes, ownedTempDir } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** Finds the recording that a transcription on this computer made of a file in the folder. */
export type FindTranscript = (db: Db, userId: UserId, folder: string) => StagingId | null

interface Needs {
  isCapturing(sessionId: string): boolean
  findTranscript: FindTranscript
}

export function listSessions(limit: number, { isCapturing, findTranscript }: Needs): RecordingSessionRow[] {
  const db = getDatabase()
  const userId = getCurrentUserId()
  reconcileStuckRows(db, userId, isCapturing)
  return getRecentSessions(db, userId, limit).map((row) => linkLocalTranscript(db, userId, row, findTranscript))
}

/** A recording whose capture has gone, with its window for example, has ended. One without any file has nothing to offer. */
function reconcileStuckRows(db: Db, userId: UserId | null, isCapturing: Needs['isCapturing']): void {
  const stuck = getSessionsByStatus(db, userId, 'recording').filter(({ session_id: id }) => !isCapturing(id))
  const unsent = getSessionsByStatus(db, userId, 'stopped').filter(({ transcript_id: id }) => !id)
  for (const row of [...stuck, ...unsent]) {
    const status = [row.mp4_path, row.temp_video_path, row.temp_audio_path].some(hasBytes) ? 'stopped' : 'failed'
    if (status === row.status) continue
    log.warn(`Session ${row.session_id} was '${row.status}' with no live capture; marked ${status}`)
    updateSession(db, row.user_id, row.session_id, { status })
  }
}

/** A recording that was transcribed on this computer opens its transcript. */
function linkLocalTranscript(
  db: Db,
  userId: UserId | null,
  row: RecordingSessionRow,
  findTranscript: FindTranscript,
): RecordingSessionRow {
  const folder = ownedTempDir(row.temp_dir)
  const isUnlinked = row.recording_type === 'screen' && row.status === 'stopped' && !row.transcript_id
  const stagingId = isUnlinked && userId && folder ? findTranscript(db, userId, folder) : null
  if (!stagingId || !userId) return row
  const inAccount = findSyncedTranscriptIdForStagingId(db, userId, stagingId)
  const link = { transcript_id: inAccount ?? localStagingIdOf(stagingId) }
  updateSession(db, row.user_id, row.session_id, link)
  return { ...row, ...link }
}
