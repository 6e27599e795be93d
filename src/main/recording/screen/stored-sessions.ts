/** What can be done with a screen recording that has ended, whether or not it is still the one in memory. */
import { existsSync, statSync } from 'node:fs'
import { rm, statfs } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { getDatabase } from '@main/database/connection'
import {
  deleteSessionRow,
  getRecentSessions,
  getSession,
  markSessionUploaded,
  updateSession,
} from '@main/database/uploads/recording-sessions'
import { getOwnFolder } from '@main/files/own-folders'
import { readFileRange } from '@main/files/ranges'
import { measureDuration } from '@main/media/duration'
import { trimVideo, writeSoundAsWebm } from '@main/media/film'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { ScreenUploadKind, UploadedMediaIds } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { SECOND, type Seconds } from '@shared/time/durations'
import { finishSession } from './finish'
import type { ScreenRecordingManager } from './manager'
import { refuse } from './refusals'
import { parseScreenshots, persistScreenshots } from './screenshot-list'
import { hasBytes, ownedTempDir, soundPathOf } from './session-files'

const log = createLogger('ScreenRecordingManager')

const GIB = 1024 ** 3
const LOW_SPACE_BYTES = 2 * GIB
const MAX_RANGE_BYTES = 64 * 1024 * 1024

export class StoredSessions {
  constructor(private readonly manager: ScreenRecordingManager) {}

  /** The row of a session that has ended. */
  resolve(sessionId: string, operation: string): RecordingSessionRow {
    if (this.manager.isCapturing(sessionId)) throw refuse('SESSION_ACTIVE', operation, sessionId)
    return this.manager.resolveSession(sessionId, operation)
  }

  list(limit = 10): RecordingSessionRow[] {
    return getRecentSessions(getDatabase(), getCurrentUserId(), limit)
  }

  async get(sessionId: string): Promise<RecordingSessionRow | null> {
    const row = getSession(getDatabase(), getCurrentUserId(), sessionId)
    return row && row.status === 'stopped' ? finishSession(row) : row
  }

  async discard(sessionId: string): Promise<{ discarded: 'active' | 'stored' }> {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', 'discard', null)
    if (await this.manager.discard(sessionId)) return { discarded: 'active' }
    const row = this.resolve(sessionId, 'discard')
    await removeFolder(row)
    updateSession(getDatabase(), row.user_id, sessionId, { status: 'discarded' })
    return { discarded: 'stored' }
  }

  async trim(
    sessionId: string,
    start: Seconds,
    end: Seconds,
    onProgress: (percent: number) => void,
  ): Promise<{ mp4Path: string; duration: Seconds }> {
    const row = await finishSession(this.resolve(sessionId, 'trim'))
    if (!row.mp4_path) throw new AppError('NOT_FOUND', 'No MP4 to trim')
    const { dir, name, ext } = parse(row.mp4_path)
    const mp4Path = join(dir, `${name}-trimmed${ext}`)
    await trimVideo(row.mp4_path, mp4Path, start, end, onProgress)
    const duration = await measureDuration(mp4Path)
    // The cut begins with a key frame, so a little earlier than asked.
    const cutStart = Math.max(0, Math.min(end, row.duration_sec ?? end) - duration)
    updateSession(getDatabase(), row.user_id, sessionId, {
      mp4_path: mp4Path,
      temp_audio_path: soundPathOf(mp4Path),
      duration_sec: duration,
      file_size_bytes: statSync(mp4Path).size,
    })
    const kept = parseScreenshots(row)
      .map((shot) => ({ ...shot, timestamp: shot.timestamp - cutStart * SECOND }))
      .filter(({ timestamp }) => timestamp >= 0 && timestamp <= duration * SECOND)
    persistScreenshots(row, kept)
    return { mp4Path, duration }
  }

  async openUploadFile(sessionId: string, kind: ScreenUploadKind): Promise<{ size: number } | null> {
    const row = this.#uploadRow(sessionId, 'open-upload-file')
    if (row) await prepareUpload(await finishSession(row), kind)
    const path = this.#uploadFilePath(sessionId, kind, 'open-upload-file')
    return path ? { size: statSync(path).size } : null
  }

  readUploadRange(sessionId: string, kind: ScreenUploadKind, start: number, end: number): Promise<Uint8Array> {
    const path = this.#uploadFilePath(sessionId, kind, 'read-upload-range')
    if (!path)
      throw new AppError('UPLOAD_FILE_GONE', 'UPLOAD_FILE_GONE: the recording file is no longer on this computer')
    const isRange = Number.isSafeInteger(start) && Number.isSafeInteger(end) && start >= 0 && end > start
    if (!isRange || end - start > MAX_RANGE_BYTES) {
      throw new AppError('UPLOAD_RANGE_INVALID', `UPLOAD_RANGE_INVALID: ${start}-${end}`)
    }
    return readFileRange(path, start, end)
  }

  async markUploaded(sessionId: string, ids: UploadedMediaIds): Promise<{ released: boolean }> {
    const row = this.resolve(sessionId, 'mark-uploaded')
    if (!ids.audioMediaId && !ids.videoMediaId) return { released: false }
    markSessionUploaded(getDatabase(), row.user_id, sessionId, ids)
    const released = await removeFolder(row)
    if (released) updateSession(getDatabase(), row.user_id, sessionId, { files_released_at: Date.now() })
    this.manager.forget(sessionId)
    return { released }
  }

  async delete(sessionId: string): Promise<void> {
    const row = this.resolve(sessionId, 'delete-session')
    this.manager.forget(sessionId)
    await removeFolder(row)
    deleteSessionRow(getDatabase(), row.user_id, sessionId)
    log.info(`Session deleted: ${sessionId}`)
  }

  #uploadRow(sessionId: string, operation: string): RecordingSessionRow | null {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
    const row = getSession(getDatabase(), getCurrentUserId(), sessionId)
    return row?.status === 'discarded' ? null : row
  }

  #uploadFilePath(sessionId: string, kind: ScreenUploadKind, operation: string): string | null {
    const row = this.#uploadRow(sessionId, operation)
    const path = kind === 'video' ? row?.mp4_path : row?.temp_audio_path
    return hasBytes(path) ? path : null
  }
}

export async function getDiskSpace(): Promise<{ freeBytes: number; freeGB: number; low: boolean }> {
  try {
    const { bavail, bsize } = await statfs(getOwnFolder('recordings'))
    const freeBytes = bavail * bsize
    return { freeBytes, freeGB: Math.round((10 * freeBytes) / GIB) / 10, low: freeBytes < LOW_SPACE_BYTES }
  } catch {
    return { freeBytes: -1, freeGB: -1, low: false }
  }
}

/** A film that has its sound in it has no separate file until somebody wants to send one. */
async function prepareUpload(row: RecordingSessionRow, kind: ScreenUploadKind): Promise<void> {
  const { mp4_path: filmPath, temp_audio_path: soundPath } = row
  if (kind === 'video' || !filmPath || !soundPath || hasBytes(soundPath) || !ownedTempDir(row.temp_dir)) return
  await writeSoundAsWebm(filmPath, soundPath).catch((error: unknown) => log.info('a recording has no sound:', error))
}

async function removeFolder({ temp_dir }: RecordingSessionRow): Promise<boolean> {
  const folder = ownedTempDir(temp_dir)
  if (folder && existsSync(folder)) await rm(folder, { recursive: true, force: true })
  return folder !== null
}
