/** Makes one film that plays and seeks of what was recorded. */
import { statSync } from 'node:fs'
import { extname, join } from 'node:path'
import { getDatabase } from '@main/database/connection'
import { getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { measureDuration } from '@main/media/duration'
import { makeSeekable } from '@main/media/film'
import { joinVideoAndAudio } from '@main/media/join'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { Seconds } from '@shared/time/durations'
import { hasBytes, ownedTempDir } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** How picture and sound lie to each other, where they were recorded as two files. */
export interface Alignment {
  videoDelaySec?: Seconds | null
  audioSeekSec?: Seconds | null
}

const underWay = new Map<string, Promise<RecordingSessionRow>>()

/**
 * Returns the row with its film. One that was cut short, by a crash for example, has none until somebody wants to see it.
 * A row without anything recorded comes back as it was.
 */
export function finishSession(row: RecordingSessionRow, alignment: Alignment = {}): Promise<RecordingSessionRow> {
  const running = underWay.get(row.session_id)
  if (running) return running
  if (row.mp4_path || !ownedTempDir(row.temp_dir)) return Promise.resolve(row)
  const finishing = finish(row, alignment).finally(() => underWay.delete(row.session_id))
  underWay.set(row.session_id, finishing)
  return finishing
}

async function finish(row: RecordingSessionRow, alignment: Alignment): Promise<RecordingSessionRow> {
  const filmPath = await makeFilm(row, alignment)
  if (!filmPath) return row
  const film = {
    mp4_path: filmPath,
    duration_sec: await measureDuration(filmPath),
    file_size_bytes: statSync(filmPath).size,
  }
  updateSession(getDatabase(), row.user_id, row.session_id, film)
  return { ...(getSession(getDatabase(), row.user_id, row.session_id) ?? row), ...film }
}

async function makeFilm(
  { temp_dir: folder, temp_video_path: videoPath, temp_audio_path: audioPath }: RecordingSessionRow,
  alignment: Alignment,
): Promise<string | null> {
  const recorded = [videoPath, audioPath].filter(hasBytes)
  const [first] = recorded
  if (!first) return null
  if (folder && videoPath && audioPath && recorded.length === 2) {
    const outputPath = join(folder, `recording-finished${extname(videoPath)}`)
    try {
      await joinVideoAndAudio({ videoPath, audioPath, outputPath, ...alignment })
      return outputPath
    } catch (error) {
      log.warn('picture and sound could not be joined; the picture is kept alone:', error)
      addBreadcrumb({
        category: 'screen-recording',
        level: 'error',
        message: 'screen_recording_mux_failed',
        data: { container: extname(videoPath).slice(1), reason: errorMessage(error) },
      })
    }
  }
  await makeSeekable(first).catch((error: unknown) => log.warn('a recording stays as its page wrote it:', error))
  return first
}
