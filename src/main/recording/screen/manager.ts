import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { createSession, getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { normaliseVideoDelaySec } from '@main/media/join'
import { showNotification } from '@main/notifications'
import { getCurrentUserId } from '@main/session'
import { mainText } from '@main/strings'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import type { SessionData, SessionMeta, StartScreenRecording } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import { discardSession } from './discard'
import { finishSession, type RecordedSession, waitForFilms } from './finish'
import { RecordedFile } from './recorded-file'
import { refuse, reportDroppedChunk } from './refusals'
import { parseScreenshots } from './screenshot-list'
import { SeekableCopy } from './seekable-copy'
import { deriveContainerExtension, getSessionsFolder } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** Records the picture in this process, while the page records the sound. */
interface NativeCapture {
  readonly displayId: string
  readonly videoPath: string
  /** How much of the sound was recorded before there was a picture. */
  readonly audioLead: Seconds | null
  /** Ends it in good order, so that its file is whole. */
  stop(): Promise<void>
}

/** What its row does not say about the session in memory. */
export interface ActiveSession {
  readonly sessionId: string
  readonly userId: UserId | null
  readonly page: ShellPage
  readonly folder: string
  readonly mimeType: string
  /** By `performance.now()`: the computer's clock may be set meanwhile. */
  readonly startedAt: Milliseconds
  readonly video: RecordedFile
  readonly sound: RecordedFile
  stopWatchingPage?: Unsubscribe
  nativeCapture: NativeCapture | null
  /** Set as soon as the capture ends; resolves when its files are whole. */
  ended: Promise<RecordedSession> | null
}

/** The screen recording that runs, or the last one until another starts. */
export class ScreenRecordingManager {
  #session: ActiveSession | null = null
  /** Until their files are closed and their rows say so. */
  readonly #capturing = new Map<string, ActiveSession>()

  start(page: ShellPage, options: StartScreenRecording): SessionMeta {
    const previous = this.#session
    if (previous) this.#finishInBackground(previous, 'another one started')
    const session = openSession(page, options)
    session.stopWatchingPage = watchDocument(page, (reason) => this.#finishInBackground(session, reason))
    this.#session = session
    this.#capturing.set(session.sessionId, session)
    return describeSession(session)
  }

  /** A late chunk of one recording must never land in the file of the next. */
  addChunk(sessionId: string, bytes: Uint8Array, kind: 'video' | 'sound'): void {
    const session = this.#session
    if (session?.sessionId === sessionId && !session.ended) session[kind].append(bytes)
    else reportDroppedChunk(sessionId, session?.sessionId ?? null)
  }

  async stop(sessionId: string): Promise<SessionMeta> {
    const session = this.requireSession(sessionId, 'stop')
    await this.#end(session)
    return describeSession(session)
  }

  /** For a picture and a sound that were recorded as two files. */
  async join(sessionId: string, operation: string): Promise<{ mp4Path: string }> {
    const session = this.requireSession(sessionId, operation)
    return { mp4Path: (await this.#finishFilm(session)).mp4_path }
  }

  async convert(sessionId: string): Promise<SessionData> {
    const session = this.requireSession(sessionId, 'convert')
    const row = await this.#finishFilm(session)
    return {
      sessionId,
      tempWebmPath: session.video.path,
      mp4Path: row.mp4_path,
      duration: row.duration_sec ?? 0,
      screenshots: parseScreenshots(row),
      mimeType: session.mimeType,
    }
  }

  setAudioLatency(sessionId: string, seconds: Seconds): boolean {
    const { userId } = this.requireSession(sessionId, 'set-audio-latency')
    const delay = normaliseVideoDelaySec(seconds)
    if (delay !== null) updateSession(getDatabase(), userId, sessionId, { video_delay_sec: delay })
    return delay !== null
  }

  /** At once, so that the film is in step also after a crash. */
  setPictureLag(sessionId: string, seconds: Seconds): void {
    const { userId } = this.requireSession(sessionId, 'set-picture-lag')
    updateSession(getDatabase(), userId, sessionId, { video_lag_sec: seconds })
  }

  /** The recording is called by the screen or window that it shows. */
  setStartChoices(sessionId: string, engine: 'cloud' | 'local', language: string, sourceName: string): void {
    const { userId } = this.requireSession(sessionId, 'set-start-choices')
    const choices = { start_engine: engine, start_language: language, friendly_name: sourceName }
    updateSession(getDatabase(), userId, sessionId, choices)
  }

  /** At once, so that the picture is found also after a crash. */
  storeNativePicture({ nativeCapture, userId, sessionId }: ActiveSession): void {
    const { videoPath, audioLead } = nativeCapture ?? {}
    updateSession(getDatabase(), userId, sessionId, { temp_video_path: videoPath, audio_lead_sec: audioLead })
  }

  /** False when the session is not the one in memory. */
  async discard(sessionId: string): Promise<boolean> {
    const session = this.#session
    if (session?.sessionId !== sessionId) return false
    this.#session = null
    await Promise.all([session.video.dropCopy(), session.sound.dropCopy(), this.#end(session)])
    const row = getSession(getDatabase(), session.userId, sessionId)
    if (row) await discardSession(row)
    return true
  }

  /** What the page records is lost with it. A page that has just loaded holds nothing of what the one before it did. */
  releaseOwner(page: ShellPage): void {
    if (this.#session?.page === page) this.#finishInBackground(this.#session, 'its page was loaded again')
  }

  stopForOwnerLoss(reason: string): void {
    if (this.#session) this.#finishInBackground(this.#session, reason)
  }

  /** What the page records now. */
  sessionOf(page: ShellPage): ActiveSession | null {
    return this.#session?.page === page && !this.#session.ended ? this.#session : null
  }

  isCapturing(sessionId: string): boolean {
    return this.#capturing.has(sessionId)
  }

  /** Only the session in memory, whether or not it still records. */
  requireSession(sessionId: string, operation: string): ActiveSession {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
    if (this.#session?.sessionId !== sessionId) throw refuse('SESSION_MISMATCH', operation, sessionId)
    return this.#session
  }

  /** The row of the session in memory, or of one that has ended. */
  resolveSession(sessionId: string, operation: string): RecordingSessionRow {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
    const active = this.#session?.sessionId === sessionId ? this.#session : null
    const row = getSession(getDatabase(), active ? active.userId : getCurrentUserId(), sessionId)
    if (!row || row.status === 'discarded') throw refuse('SESSION_NOT_FOUND', operation, sessionId)
    if (!active && row.status === 'recording') throw refuse('SESSION_ACTIVE', operation, sessionId)
    return row
  }

  /** As `resolveSession`, for what cannot be done while the session records. */
  resolveStoppedSession(sessionId: string, operation: string): RecordingSessionRow {
    if (this.isCapturing(sessionId)) throw refuse('SESSION_ACTIVE', operation, sessionId)
    return this.resolveSession(sessionId, operation)
  }

  forget(sessionId: string): void {
    if (this.#session?.sessionId === sessionId) this.#session = null
  }

  /** The films that become seekable while they are recorded take as much room again. */
  async giveUpCopies(): Promise<void> {
    const files = [...this.#capturing.values()].flatMap(({ video, sound }) => [video, sound])
    await Promise.all(files.map((file) => file.dropCopy()))
  }

  async stopAll(): Promise<void> {
    await Promise.allSettled([...this.#capturing.values()].map((session) => this.#finish(session)))
    // Also of a recording whose page has just closed.
    await waitForFilms(SECOND)
  }

  #finishInBackground(session: ActiveSession, reason: string): void {
    if (!session.ended) log.warn(`Finishing the recording ${session.sessionId}: ${reason}`)
    runInBackground('[ScreenRecordingManager] finishing a recording', () => this.#finish(session))
  }

  async #finish(session: ActiveSession): Promise<RecordingSessionRow> {
    const recorded = await this.#end(session)
    const row = getSession(getDatabase(), session.userId, session.sessionId)
    if (!row || row.status === 'discarded') throw refuse('SESSION_NOT_FOUND', 'convert', session.sessionId)
    const { video, sound } = session
    return finishSession(row, { ...recorded, video, sound })
  }

  async #finishFilm(session: ActiveSession): Promise<RecordingSessionRow & { mp4_path: string }> {
    const row = await this.#finish(session)
    if (!row.mp4_path) throw new AppError('NOT_FOUND', 'Nothing was recorded')
    return { ...row, mp4_path: row.mp4_path }
  }

  #end(session: ActiveSession): Promise<RecordedSession> {
    session.ended ??= endCapture(session).finally(() => this.#capturing.delete(session.sessionId))
    return session.ended
  }
}

function openSession(page: ShellPage, { mimeType, nativeVideo, canvasVideo }: StartScreenRecording): ActiveSession {
  const sessionId = randomUUID()
  const userId = getCurrentUserId()
  const folder = join(getSessionsFolder(), sessionId)
  const onFailure = reportFailedWrites(sessionId)
  const readDelay = () => getSession(getDatabase(), userId, sessionId)?.video_delay_sec ?? 0
  // Files that the finish joins are copied there.
  const isOneFile = !nativeVideo && !canvasVideo
  const copyFilm = isOneFile ? (path: string) => new SeekableCopy(path, ['v:0', 'a:0?'], readDelay()) : undefined
  const copySound = isOneFile ? (path: string) => new SeekableCopy(path, ['a:0']) : undefined
  const video = new RecordedFile(join(folder, `recording.${deriveContainerExtension(mimeType)}`), onFailure, copyFilm)
  const sound = new RecordedFile(join(folder, 'recording-audio.webm'), onFailure, copySound)
  mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
  createSession(getDatabase(), userId, {
    session_id: sessionId,
    status: 'recording',
    recording_type: 'screen',
    temp_dir: folder,
    temp_video_path: video.path,
    temp_audio_path: sound.path,
  })
  const identity = { sessionId, userId, page, folder, mimeType, startedAt: performance.now() }
  return { ...identity, video, sound, nativeCapture: null, ended: null }
}

async function endCapture(session: ActiveSession): Promise<RecordedSession> {
  const elapsedSec = Math.floor((performance.now() - session.startedAt) / SECOND)
  session.stopWatchingPage?.()
  await Promise.all([stopNative(session), session.video.close(), session.sound.close()])
  try {
    const row = getSession(getDatabase(), session.userId, session.sessionId)
    const status = row?.status === 'recording' ? 'stopped' : undefined
    updateSession(getDatabase(), session.userId, session.sessionId, { status })
  } catch (error) {
    log.error('the end of a recording could not be stored:', error)
  }
  return { elapsedSec }
}

async function stopNative({ nativeCapture }: ActiveSession) {
  return nativeCapture?.stop().catch((error: unknown) => log.error('the native capture did not end in order:', error))
}

function describeSession(session: ActiveSession): SessionMeta {
  const row = getSession(getDatabase(), session.userId, session.sessionId)
  return {
    sessionId: session.sessionId,
    tempWebmPath: session.video.path,
    audioPath: session.sound.path,
    mp4Path: row?.mp4_path ?? null,
    screenshots: row ? parseScreenshots(row) : [],
    muxVideoDelaySec: row?.video_delay_sec ?? null,
  }
}

/** The person learns of it once, while there is still something to save. */
function reportFailedWrites(sessionId: string): (error: unknown) => void {
  let isReported = false
  return (error) => {
    if (isReported) return
    isReported = true
    log.error(`A part of the recording ${sessionId} could not be written:`, error)
    showNotification(mainText('screenNotWrittenTitle'), mainText('screenNotWrittenMessage'))
  }
}
