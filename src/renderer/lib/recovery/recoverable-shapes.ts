/** Which of the things that a failure leaves behind represent a recording that can be brought back. */

import type { SaveQueueRow, SaveQueueStatus } from '@bridge/namespaces/save-queue'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { isSaveRunning } from '@renderer/lib/recording/save-heartbeat'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { isCurrentSession } from './current-sessions'
import { classifyAudioPresence } from './presence'
import { isSessionStoredOnServer } from './stored-on-server'

/** The person chose Discard when asked about a meeting without sound. */
export const USER_DISCARDED_SAVE_ERROR = 'audio_demoted_discard'
/** Another save of the same recording came first, and failed. */
export const FINALIZE_WINNER_FAILED_ERROR = 'finalize_winner_failed'
/** The cloud has the sound, and made no transcript. */
export const STORED_ONLY_ERROR = 'stored_not_transcribed'

const GIVEN_UP_ERRORS = [USER_DISCARDED_SAVE_ERROR, FINALIZE_WINNER_FAILED_ERROR, STORED_ONLY_ERROR]

/** The recording of such a row is not yet safe in the cloud. */
const LIVE_SAVE_QUEUE_STATUSES: ReadonlySet<SaveQueueStatus> = new Set([
  'pending_upload',
  'uploading_incremental',
  'uploading',
  'uploaded',
  'enhancing',
  'failed',
])

type SaveRow = Pick<
  SaveQueueRow,
  'id' | 'status' | 'error_message' | 'streaming_session_id' | 'backup_id' | 'offline_json'
>

/** The session is being recorded or saved: its sound is not lost. */
export function isInUse(sessionId: string): boolean {
  return isCurrentSession(sessionId) || isSaveRunning(sessionId)
}

export function shouldCountOrphanWav({ sessionId, fileSizeBytes }: Pick<OrphanWav, 'sessionId' | 'fileSizeBytes'>) {
  if (!sessionId || isInUse(sessionId)) return false
  const presence = classifyAudioPresence({ exists: true, sizeBytes: fileSizeBytes, headerBytes: WAV_HEADER_BYTES })
  return presence !== 'no-audio' && !isSessionStoredOnServer(sessionId)
}

export function shouldCountSaveQueueRow(row: SaveRow): boolean {
  return isUnfinished(row) && !isSaveRunning(row.id)
}

function isUnfinished({ status, error_message: error }: SaveRow): boolean {
  return LIVE_SAVE_QUEUE_STATUSES.has(status) && !(status === 'failed' && GIVEN_UP_ERRORS.includes(error ?? ''))
}

/** The ids under which a save's sound may be filed. A meeting kept on this computer has no streaming session. */
export function sessionIdsOfSave({ id, streaming_session_id, offline_json }: SaveRow): string[] {
  const offline = parseJson(offline_json)
  return [id, streaming_session_id, isRecord(offline) && offline.offlineSessionId].filter(isNonEmptyText)
}

/**
 * A WAV or a backup that one of these ids names is the same recording as its row, not a second one. A row that was given
 * up is never offered, so it must not hide the sound either.
 */
export function collectSaveQueueClaims(rows: readonly SaveRow[] = []) {
  const live = rows.filter(isUnfinished)
  return {
    sessionIds: new Set(live.flatMap(sessionIdsOfSave)),
    backupIds: new Set(live.map((row) => row.backup_id).filter(isNonEmptyText)),
  }
}
