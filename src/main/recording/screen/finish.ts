/** Makes a film that plays and seeks of what was recorded. */
import { statSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { getDatabase } from '@main/database/connection'
import { getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { getNonTerminalUploadForSession } from '@main/database/uploads/upload-queue'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { readFileRange } from '@main/files/ranges'
import { isQuitting } from '@main/lifecycle'
import { measureDuration } from '@main/media/duration'
import { isMp4, joinFilms, makeSeekable } from '@main/media/film'
import { endsEarly, joinVideoAndAudio, type Lag, MuxError } from '@main/media/join'
import { probes } from '@main/media/probe'
import { createLogger } from '@node/log'
import { errorCode } from '@shared/errors'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import { hasRoomFor } from './disk-space'
import type { RecordedFile } from './recorded-file'
import { hasBytes, ownedTempDir, PICTURE_PARTS_FILE } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** What the row does not say. */
export interface RecordedSession {
  /** Counts for a film that does not tell its length. */
  elapsedSec?: Seconds
  video?: RecordedFile
  sound?: RecordedFile
}

/** A recorder names the tracks of its file within so many bytes. */
const TRACKS_END = 4096

const underWay = new Map<string, Promise<RecordingSessionRow>>()
/** Sessions whose sound could not be joined with the picture although there was room. */
const unjoinable = new Set<string>()

/**
 * Returns the session's row with its film. A recording that was cut short, as by a crash, gets one when somebody first
 * wants to see or send it. Without anything recorded the row comes back as it was.
 */
export function finishSession(row: RecordingSessionRow, recorded: RecordedSession = {}): Promise<RecordingSessionRow> {
  const running = underWay.get(row.session_id)
  if (running) return running
  if (row.mp4_path || row.status === 'recording' || !ownedTempDir(row.temp_dir)) return Promise.resolve(row)
  const finishing = finish(row, recorded).finally(() => underWay.delete(row.session_id))
  underWay.set(row.session_id, finishing)
  return finishing
}

/** As `finishSession`. A film that is silent because the disk was full then gets its sound, if there is room by now. */
export async function finishWithSound(row: RecordingSessionRow): Promise<RecordingSessionRow> {
  const finished = await finishSession(row)
  return mayLackSound(finished) ? changeFilm(finished, joinLate) : finished
}

/** Resolves when all films are made that take no longer than this. */
export async function waitForFilms(timeoutMs: Milliseconds): Promise<void> {
  await settlesWithin(Promise.allSettled(underWay.values()), timeoutMs)
}

/** Resolves when nothing writes to the session's folder any more. */
export async function waitForFinish(sessionId: string): Promise<void> {
  await underWay.get(sessionId)?.catch(() => {})
}

/** Gives `change` the row as it is then. Whoever wants to see, send or delete the recording waits until it has ended. */
export async function changeFilm<Result>(
  session: RecordingSessionRow,
  change: (row: RecordingSessionRow) => Promise<Result>,
): Promise<Result> {
  const { session_id: sessionId, user_id: userId } = session
  while (underWay.has(sessionId)) await waitForFinish(sessionId)
  const readRow = () => getSession(getDatabase(), userId, sessionId) ?? session
  const changing = change(readRow())
  const settled = changing.then(readRow, readRow).catch(() => session)
  const ended = settled.finally(() => underWay.delete(sessionId))
  underWay.set(sessionId, ended)
  return changing
}

/** Whether an upload reads the session's files. It would send parts of two films as one. */
export function isBeingSent({ user_id: userId, session_id: sessionId }: RecordingSessionRow): boolean {
  return userId !== null && getNonTerminalUploadForSession(getDatabase(), userId, sessionId) !== null
}

/** Whether the film is silent while its sound lies beside it. */
export async function lacksItsSound(row: RecordingSessionRow): Promise<boolean> {
  const { mp4_path: filmPath, temp_audio_path: soundPath } = row
  if (!filmPath || !soundPath || !mayLackSound(row) || (await namesSound(filmPath))) return false
  const [film, sound] = await Promise.all([filmPath, soundPath].map((path) => probes.probe(path)))
  return film?.hasAudio === false && sound?.hasAudio === true
}

/** A film that was joined has a file of its own. */
function mayLackSound({ temp_dir, mp4_path, temp_video_path, temp_audio_path }: RecordingSessionRow): boolean {
  return ownedTempDir(temp_dir) !== null && mp4_path === temp_video_path && [mp4_path, temp_audio_path].every(hasBytes)
}

async function joinLate(row: RecordingSessionRow): Promise<RecordingSessionRow> {
  const { mp4_path: filmPath, temp_audio_path: soundPath } = row
  if (unjoinable.has(row.session_id) || isBeingSent(row) || !(await lacksItsSound(row))) return row
  if (!(await hasRoomFor(filmPath ?? '', soundPath ?? ''))) return row
  const joined = await finish(row, {}).catch((error: unknown) => {
    log.error('the sound of a silent film was not joined with it:', error)
    return row
  })
  if (joined.mp4_path === filmPath) unjoinable.add(row.session_id)
  return joined
}

async function finish(stored: RecordingSessionRow, recorded: RecordedSession): Promise<RecordingSessionRow> {
  const ready = await takeSeekableFilm(stored, recorded)
  // Any other takes too long, and is made when the recording is opened.
  if (!ready && isQuitting()) return stored
  const row = await joinParts(stored)
  const { audio_lead_sec: audioSeekSec, temp_audio_path: audioPath } = row
  const lag = { videoDelaySec: row.video_delay_sec, videoLagSec: row.video_lag_sec, audioSeekSec }
  const filmPath = ready?.path ?? (await makeFilm(row, lag))
  if (!filmPath) return row
  const film = {
    mp4_path: filmPath,
    duration_sec: ready?.seconds || (await measureDuration(filmPath)) || recorded.elapsedSec || 0,
    file_size_bytes: statSync(filmPath).size,
  }
  updateSession(getDatabase(), row.user_id, row.session_id, film)
  // It begins earlier than the film does, so words heard in it would come too late there.
  const isTrimmed = audioSeekSec && filmPath !== audioPath && (await probes.probe(filmPath))?.hasAudio
  if (isTrimmed && audioPath) await rm(audioPath, { force: true })
  return { ...(getSession(getDatabase(), row.user_id, row.session_id) ?? row), ...film }
}

/** Null for a film that did not become seekable while it was recorded. */
async function takeSeekableFilm(
  { video_delay_sec: delay, temp_audio_path: audioPath }: RecordingSessionRow,
  { video, sound }: RecordedSession,
): Promise<{ path: string; seconds: Seconds } | null> {
  // A page whose recorder got no sound into the film has it only in the other file, to be joined.
  if (hasBytes(audioPath) && hasBytes(video?.path) && !(await namesSound(video.path))) {
    await video.dropCopy()
  }
  const [seconds, soundSeconds] = await Promise.all([video?.becomeSeekable(delay ?? 0), sound?.becomeSeekable()])
  if (!video || !seconds || (hasBytes(audioPath) && !soundSeconds)) return null
  if (audioPath && soundSeconds && endsEarly(soundSeconds, seconds)) await rm(audioPath)
  return { path: video.path, seconds }
}

/** A recorder names its tracks before their content. Asking ffprobe would take longer than all the rest of the finish. */
async function namesSound(path: string): Promise<boolean> {
  const beginning = await readFileRange(path, 0, Math.min(TRACKS_END, statSync(path).size))
  return beginning.includes(isMp4(path) ? 'soun' : 'A_OPUS')
}

/** A picture that was paused lies in several files. */
async function joinParts(row: RecordingSessionRow): Promise<RecordingSessionRow> {
  const listPath = row.temp_video_path
  if (!listPath || basename(listPath) !== PICTURE_PARTS_FILE) return row
  const folder = dirname(listPath)
  const videoPath = join(folder, 'recording-native-whole.mp4')
  await joinFilms(listPath, videoPath)
  updateSession(getDatabase(), row.user_id, row.session_id, { temp_video_path: videoPath })
  const parts = (await readdir(folder)).filter((name) => /^recording-native(-\d+)?\.(mp4|ffconcat)$/.test(name))
  await Promise.all(parts.map((name) => rm(join(folder, name), { force: true })))
  return { ...row, temp_video_path: videoPath }
}

/** Null when nothing was recorded. */
async function makeFilm(row: RecordingSessionRow, lag: Lag): Promise<string | null> {
  const [videoPath, audioPath] = [row.temp_video_path, row.temp_audio_path].map((path) =>
    hasBytes(path) ? path : null,
  )
  if (audioPath) await tidy(audioPath)
  const picture = videoPath ? await probes.probe(videoPath) : null
  // Sound alone is better than a film that no player opens.
  if (!videoPath || (!picture && audioPath)) return audioPath ?? null
  const joined = picture && !picture.hasAudio && audioPath && (await joinFiles(videoPath, audioPath, lag))
  if (joined) return joined
  // A silent picture may get its sound later, and its delay with it.
  await tidy(videoPath, picture?.hasAudio ? (lag.videoDelaySec ?? 0) : 0)
  if (picture?.hasAudio && audioPath) {
    const [soundLength, filmLength] = await Promise.all([audioPath, videoPath].map((path) => measureDuration(path)))
    // It is taken out of the film again when somebody wants to send it.
    if (endsEarly(soundLength ?? 0, filmLength ?? 0)) await rm(audioPath)
  }
  return videoPath
}

/** Null when they cannot be joined: a film without sound is better than none. */
async function joinFiles(videoPath: string, audioPath: string, lag: Lag): Promise<string | null> {
  const extension = extname(videoPath)
  const outputPath = join(dirname(videoPath), `recording-finished${extension}`)
  try {
    await joinVideoAndAudio({ videoPath, audioPath, outputPath, ...lag })
    return outputPath
  } catch (error) {
    if (!(error instanceof MuxError)) throw error
    log.error('picture and sound could not be joined; the film stays silent:', error)
    addBreadcrumb({
      category: 'screen-recording',
      level: 'error',
      message: 'screen_recording_mux_failed',
      data: { container: extension.slice(1), outcome: 'shipped_video_only_no_audio_track', ...error.detail },
    })
    return null
  }
}

/** On a full disk, for example, the file stays as the page wrote it. */
async function tidy(path: string, videoDelay?: Seconds): Promise<void> {
  await makeSeekable(path, videoDelay).catch((error: unknown) => {
    if (errorCode(error) === 'CANCELLED') throw error
    log.warn('a recorded file stays without its length:', error)
  })
}
