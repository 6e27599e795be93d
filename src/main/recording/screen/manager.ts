import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { createSession, getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { normaliseVideoDelaySec } from '@main/media/join'
import { getCurrentUserId } from '@main/session'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import type { SessionData, SessionMeta, StartScreenRecording } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { Seconds } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import { finishSession } from './finish'
import { RecordedFile } from './recorded-file'
import { refuse, reportDroppedChunk } from './refusals'
import { parseScreenshots } from './screenshot-list'
import { deriveContainerExtension, getSessionsFolder } from './session-files'

const log = createLogger('ScreenRecordingManager')

/** A capture of the picture that runs in the main process, while the page records the sound. */
export interface NativeCapture {
  /** Ends it so that its file is whole. */
  stop(): Promise<{ videoPath: string; audioSeekSec?: Seconds }>
}

export interface ActiveSession {
  readonly sessionId: string
  readonly userId: UserId | null
  readonly page: ShellPage
  readonly folder: string
  readonly mimeType: string
  readonly video: RecordedFile
  readonly sound: RecordedFile
  readonly stopWatchingPage: Unsubscribe
  nativeCapture: NativeCapture | null
  videoDelaySec: Seconds | null
  audioSeekSec: Seconds | null
  /** Set when the capture ends; resolves when its files are closed. */
  ended: Promise<void> | null
}

/** The screen recording that runs, or the last one until another starts. */
export class ScreenRecordingManager {
  #session: ActiveSession | null = null

  start(page: ShellPage, { mimeType }: StartScreenRecording): SessionMeta {
    this.#leaveSession()
    const sessionId = randomUUID()
    const folder = join(getSessionsFolder(), sessionId)
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    const onFailure = (error: unknown) => log.error('a part of the screen recording could not be written:', error)
    const session: ActiveSession = {
      sessionId,
      userId: getCurrentUserId(),
      page,
      folder,
      mimeType,
      video: new RecordedFile(join(folder, `recording.${deriveContainerExtension(mimeType)}`), onFailure),
      sound: new RecordedFile(join(folder, 'recording-audio.webm'), onFailure),
      stopWatchingPage: watchDocument(page, () => {
        runInBackground('[ScreenRecordingManager] finishing the recording of a lost page', () => this.finish(session))
      }),
      nativeCapture: null,
      videoDelaySec: null,
      audioSeekSec: null,
      ended: null,
    }
    createSession(getDatabase(), session.userId, {
      session_id: sessionId,
      status: 'recording',
      recording_type: 'screen',
      temp_dir: folder,
      temp_video_path: session.video.path,
      temp_audio_path: session.sound.path,
    })
    this.#session = session
    return describeSession(session)
  }

  addChunk(sessionId: string, bytes: Uint8Array, kind: 'video' | 'sound'): void {
    const session = this.#session
    if (session?.sessionId === sessionId && !session.ended) session[kind].append(bytes)
    else reportDroppedChunk(sessionId, session?.sessionId ?? null)
  }

  async stop(sessionId: string): Promise<SessionMeta> {
    const session = this.requireSession(sessionId, 'stop')
    await this.end(session)
    return describeSession(session)
  }

  /** Ends a native capture, and joins what was recorded as two files. */
  async join(sessionId: string, operation: string): Promise<{ mp4Path: string }> {
    const row = await this.finish(this.requireSession(sessionId, operation))
    if (!row.mp4_path) throw new AppError('NOT_FOUND', 'Nothing was recorded')
    return { mp4Path: row.mp4_path }
  }

  async convert(sessionId: string): Promise<SessionData> {
    const session = this.requireSession(sessionId, 'convert')
    const row = await this.finish(session)
    return {
      sessionId,
      tempWebmPath: session.video.path,
      mp4Path: row.mp4_path,
      duration: row.duration_sec ?? 0,
      screenshots: parseScreenshots(row),
      mimeType: session.mimeType,
    }
  }

  setAudioLatency(sessionId: string, seconds: unknown): boolean {
    const session = this.requireSession(sessionId, 'set-audio-latency')
    const delay = normaliseVideoDelaySec(seconds)
    session.videoDelaySec = delay ?? session.videoDelaySec
    return delay !== null
  }

  /** Drops the session without finishing it, and deletes its folder. */
  async discard(sessionId: string): Promise<boolean> {
    const session = this.#session
    if (session?.sessionId !== sessionId) return false
    this.#session = null
    updateSession(getDatabase(), session.userId, sessionId, { status: 'discarded' })
    await this.#closeFiles(session).catch(() => {})
    await rm(session.folder, { recursive: true, force: true })
    return true
  }

  /** Finishes what a page recorded before it was loaded again. */
  async releaseOwner(page: ShellPage): Promise<void> {
    if (this.#session?.page === page) await this.finish(this.#session)
  }

  isCapturing(sessionId: string): boolean {
    return this.#session?.sessionId === sessionId && this.#session.ended === null
  }

  /** The id of the session in memory is always answered, whether or not it still records. */
  requireSession(sessionId: string, operation: string): ActiveSession {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
    if (this.#session?.sessionId !== sessionId) throw refuse('SESSION_MISMATCH', operation, sessionId)
    return this.#session
  }

  /** The row of a session that may be worked on: the one in memory, or one that has ended. */
  resolveSession(sessionId: string, operation: string): RecordingSessionRow {
    if (!sessionId) throw refuse('SESSION_ID_REQUIRED', operation, null)
    const isInMemory = this.#session?.sessionId === sessionId
    const row = getSession(getDatabase(), isInMemory ? (this.#session?.userId ?? null) : getCurrentUserId(), sessionId)
    if (!row || row.status === 'discarded') throw refuse('SESSION_NOT_FOUND', operation, sessionId)
    if (!isInMemory && row.status === 'recording') throw refuse('SESSION_ACTIVE', operation, sessionId)
    return row
  }

  async finish(session: ActiveSession): Promise<RecordingSessionRow> {
    await this.end(session)
    const row = getSession(getDatabase(), session.userId, session.sessionId)
    if (!row) throw refuse('SESSION_NOT_FOUND', 'convert', session.sessionId)
    return finishSession(row, session)
  }

  end(session: ActiveSession): Promise<void> {
    session.ended ??= this.#end(session)
    return session.ended
  }

  forget(sessionId: string): void {
    if (this.#session?.sessionId === sessionId) this.#session = null
  }

  async stopAll(): Promise<void> {
    if (this.#session) await this.end(this.#session)
  }

  #leaveSession(): void {
    const session = this.#session
    if (session) runInBackground('[ScreenRecordingManager] finishing a replaced recording', () => this.finish(session))
  }

  async #end(session: ActiveSession): Promise<void> {
    await this.#closeFiles(session)
    updateSession(getDatabase(), session.userId, session.sessionId, { status: 'stopped' })
  }

  async #closeFiles(session: ActiveSession): Promise<void> {
    session.stopWatchingPage()
    await Promise.all([session.video.close(), session.sound.close()])
  }
}

function describeSession(session: ActiveSession): SessionMeta {
  const row = getSession(getDatabase(), session.userId, session.sessionId)
  return {
    sessionId: session.sessionId,
    tempWebmPath: session.video.path,
    audioPath: session.sound.path,
    mp4Path: row?.mp4_path ?? null,
    screenshots: row ? parseScreenshots(row) : [],
    muxVideoDelaySec: session.videoDelaySec,
  }
}
