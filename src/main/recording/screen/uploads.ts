/** The files of a recording, for the page that uploads it. It reads them in ranges, never whole. */
import { statSync } from 'node:fs'
import { getDatabase } from '@main/database/connection'
import { getSession, markSessionUploaded } from '@main/database/uploads/recording-sessions'
import { giveFile } from '@main/files/give-file'
import { readFileRange } from '@main/files/ranges'
import { writeSoundAsWebm } from '@main/media/film'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { ScreenUploadKind, UploadedMediaIds } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { ShellPage } from '@shell/api'
import { finishSession } from './finish'
import { refuse } from './refusals'
import { hasBytes } from './session-files'
import type { UploadedFolders } from './uploaded-folders'

const log = createLogger('ScreenRecordingManager')

const MAX_RANGE_BYTES = 64 * 1024 * 1024

/** Null when there is nothing to send. A film that has its sound in it gets a file with the sound alone. */
export async function openUploadFile(page: ShellPage, sessionId: string, kind: ScreenUploadKind) {
  const stored = getUploadSession(sessionId, 'open-upload-file')
  const session = stored && (await finishSession(stored))
  if (!session) return null
  if (kind === 'audio') await ensureSoundFile(session)
  const path = uploadFilePath(session, kind)
  if (!path) return null
  return { size: statSync(path).size, fileName: await giveFile(page, path) }
}

/** The bytes from `start` up to but without `end`. */
export function readUploadRange(sessionId: string, kind: ScreenUploadKind, start: number, end: number) {
  const path = uploadFilePath(getUploadSession(sessionId, 'read-upload-range'), kind)
  if (!path) throw uploadError('UPLOAD_FILE_GONE', 'the recording file is no longer on this computer')
  const isRange = Number.isSafeInteger(start) && Number.isSafeInteger(end) && start >= 0 && end > start
  if (!isRange || end - start > MAX_RANGE_BYTES) throw uploadError('UPLOAD_RANGE_INVALID', `${start}-${end}`)
  return readFileRange(path, start, end)
}

/** Returns whether the files are deleted. Without a media id nothing is in the cloud yet, and everything stays. */
export async function markUploaded(
  session: RecordingSessionRow,
  ids: UploadedMediaIds,
  folders: UploadedFolders,
): Promise<boolean> {
  if (!ids.audioMediaId && !ids.videoMediaId) return false
  markSessionUploaded(getDatabase(), session.user_id, session.session_id, ids)
  const isReleased = await folders.release(session)
  log.info(`Session marked uploaded: ${session.session_id} (files released: ${isReleased})`)
  return isReleased
}

function getUploadSession(sessionId: string, operation: string): RecordingSessionRow | null {
  if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
  const session = getSession(getDatabase(), getCurrentUserId(), sessionId)
  return session?.status === 'discarded' ? null : session
}

function uploadFilePath(session: RecordingSessionRow | null, kind: ScreenUploadKind): string | null {
  const path = kind === 'video' ? session?.mp4_path : session?.temp_audio_path
  return hasBytes(path) ? path : null
}

const soundsUnderWay = new Map<string, Promise<void>>()

/** A page that was reloaded asks for the file that is still being written for it. */
function ensureSoundFile({ mp4_path: filmPath, temp_audio_path: soundPath }: RecordingSessionRow): Promise<void> {
  const underWay = soundsUnderWay.get(soundPath ?? '')
  if (underWay) return underWay
  if (!soundPath || hasBytes(soundPath) || !hasBytes(filmPath)) return Promise.resolve()
  const writing = writeSoundAsWebm(filmPath, soundPath)
    .catch((error: unknown) => log.info('a recording has no sound:', error))
    .finally(() => soundsUnderWay.delete(soundPath))
  soundsUnderWay.set(soundPath, writing)
  return writing
}

/** Only the message reaches the page, so it begins with the code. */
function uploadError(code: string, message: string): AppError {
  return new AppError(code, `${code}: ${message}`)
}
