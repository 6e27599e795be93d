import { statSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { getDatabase } from '@main/database/connection'
import { getFinishedScreenSessions, getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { measureDuration } from '@main/media/duration'
import { trimMedia } from '@main/media/trim'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { SECOND, type Seconds } from '@shared/time/durations'
import { changeFilm, finishWithSound, isBeingSent, lacksItsSound } from './finish'
import { parseScreenshots, screenshotColumns } from './screenshot-list'
import { hasBytes, ownedTempDir, soundPathOf } from './session-files'
import type { FindReader } from './uploaded-folders'

const log = createLogger('ScreenRecordingManager')

/** From now on the cut film is the recording: its sound is the film's, and its screenshots move along or fall away. */
export async function trimSession(
  stored: RecordingSessionRow,
  range: { start: Seconds; end: Seconds },
  { findReader, onProgress }: { findReader: FindReader; onProgress(percent: number): void },
): Promise<{ mp4Path: string; duration: Seconds }> {
  await finishWithSound(stored)
  return changeFilm(stored, async (session) => {
    if (!session.mp4_path) throw new AppError('NOT_FOUND', 'No MP4 to trim')
    if (isBeingSent(session)) throw new AppError('BUSY', 'This recording is being sent, so it cannot be trimmed now')
    const { dir, name, ext } = parse(session.mp4_path)
    // The transcript would have what is cut off, and keep the whole film.
    if (findReader(getDatabase(), dir)) throw new AppError('BUSY', 'This recording is being transcribed')
    if (await lacksItsSound(session))
      throw new AppError('DISK_FULL', 'The sound is not in the film yet, and would be lost')
    const mp4Path = join(dir, `${name}-trimmed${ext}`)
    const cutStart = await trimMedia(session.mp4_path, mp4Path, range, { onProgress, mayBeginEarlier: true })

    const duration = await measureDuration(mp4Path)
    // Screenshots can be deleted and cropped meanwhile.
    const shots = parseScreenshots(getSession(getDatabase(), session.user_id, session.session_id) ?? session)
    const moved = shots.map((shot) => ({ ...shot, timestamp: shot.timestamp - cutStart * SECOND }))
    // All at once: after a crash in between, the screenshots that were cut off would be sent with the rest.
    const trimmed = {
      mp4_path: mp4Path,
      temp_video_path: mp4Path,
      temp_audio_path: soundPathOf(mp4Path),
      duration_sec: duration,
      cut_start_sec: (session.cut_start_sec ?? 0) + cutStart,
      cut_end_sec: (session.cut_end_sec ?? 0) + Math.max(0, (session.duration_sec ?? 0) - cutStart - duration),
      file_size_bytes: statSync(mp4Path).size,
      ...screenshotColumns(moved.filter(({ timestamp }) => timestamp >= 0 && timestamp <= duration * SECOND)),
    }
    updateSession(getDatabase(), session.user_id, session.session_id, trimmed)
    await removeOtherFilms({ ...session, ...trimmed }, findReader)
    return { mp4Path, duration }
  })
}

/** A crash during a trim leaves a cut film that nothing names. One just after it leaves what was to be cut off. */
export async function removeLeftFilms(findReader: FindReader): Promise<void> {
  for (const session of getFinishedScreenSessions(getDatabase())) {
    await changeFilm(session, (row) => removeOtherFilms(row, findReader))
  }
}

/** Nothing can show or send them. While a transcription still reads one of them, they stay until the next start. */
async function removeOtherFilms(session: RecordingSessionRow, findReader: FindReader): Promise<void> {
  const { mp4_path: filmPath, temp_video_path: videoPath, temp_audio_path: soundPath } = session
  const folder = ownedTempDir(session.temp_dir)
  if (!folder || !hasBytes(filmPath) || findReader(getDatabase(), folder)) return
  const kept = [filmPath, videoPath, soundPath].map((path) => basename(path ?? ''))
  for (const name of await readdir(folder)) {
    if (!/\.(webm|mp4)$/.test(name) || kept.includes(name)) continue
    await rm(join(folder, name), { force: true }).catch((error: unknown) =>
      log.warn('a film that is not used stays:', error),
    )
  }
}
