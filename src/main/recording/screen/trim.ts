import { statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { getDatabase } from '@main/database/connection'
import { getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { getNonTerminalUploadForSession } from '@main/database/uploads/upload-queue'
import { measureDuration } from '@main/media/duration'
import { trimMedia } from '@main/media/trim'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { SECOND, type Seconds } from '@shared/time/durations'
import { finishSession } from './finish'
import { parseScreenshots, screenshotColumns } from './screenshot-list'
import { ownedTempDir, soundPathOf } from './session-files'
import type { FindReader } from './uploaded-folders'

const log = createLogger('ScreenRecordingManager')

/** From now on the cut film is the recording: its sound is the film's, and its screenshots move along or fall away. */
export async function trimSession(
  stored: RecordingSessionRow,
  range: { start: Seconds; end: Seconds },
  { findReader, onProgress }: { findReader: FindReader; onProgress(percent: number): void },
): Promise<{ mp4Path: string; duration: Seconds }> {
  const session = await finishSession(stored)
  if (!session.mp4_path) throw new AppError('NOT_FOUND', 'No MP4 to trim')
  assertNotSending(session)
  const { dir, name, ext } = parse(session.mp4_path)
  const mp4Path = join(dir, `${name}-trimmed${ext}`)
  const cutStart = await trimMedia(session.mp4_path, mp4Path, range, { onProgress, mayBeginEarlier: true })
  // A long film takes a while, in which it could be sent.
  assertNotSending(session)

  const duration = await measureDuration(mp4Path)
  // Screenshots can be deleted and cropped meanwhile.
  const shots = parseScreenshots(getSession(getDatabase(), session.user_id, session.session_id) ?? session)
  const moved = shots.map((shot) => ({ ...shot, timestamp: shot.timestamp - cutStart * SECOND }))
  // All at once: after a crash in between, the screenshots that were cut off would be sent with the rest.
  updateSession(getDatabase(), session.user_id, session.session_id, {
    mp4_path: mp4Path,
    temp_audio_path: soundPathOf(mp4Path),
    duration_sec: duration,
    file_size_bytes: statSync(mp4Path).size,
    ...screenshotColumns(moved.filter(({ timestamp }) => timestamp >= 0 && timestamp <= duration * SECOND)),
  })
  await removeEarlierFiles(session, findReader)
  return { mp4Path, duration }
}

/** Nothing can show or send them any more. Those that a transcription still reads go with the recording's folder. */
async function removeEarlierFiles(session: RecordingSessionRow, findReader: FindReader): Promise<void> {
  const folder = ownedTempDir(session.temp_dir)
  if (!folder || findReader(getDatabase(), folder)) return
  for (const path of [session.mp4_path, session.temp_video_path, session.temp_audio_path]) {
    if (!path || dirname(path) !== folder) continue
    await rm(path, { force: true }).catch((error: unknown) => log.warn('a film from before a trim stays:', error))
  }
}

/** The upload reads on in the file that the row names: it would send parts of two films as one. */
function assertNotSending({ user_id: userId, session_id: sessionId }: RecordingSessionRow): void {
  if (userId && getNonTerminalUploadForSession(getDatabase(), userId, sessionId)) {
    throw new AppError('BUSY', 'This recording is being sent, so it cannot be trimmed now')
  }
}
