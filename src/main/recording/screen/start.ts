import { createReadStream } from 'node:fs'
import { extname } from 'node:path'
import { screenCapture, screenSessions } from '@bridge/namespaces/recorder'
import * as schemas from '@bridge/schemas/screen-recorder'
import { getDatabase } from '@main/database/connection'
import { getSession, getSessionsMentioning } from '@main/database/uploads/recording-sessions'
import { exportStamp } from '@main/files/export-stamp'
import { existingFile, parseOwnPath } from '@main/files/own-folders'
import { writeWholeFile } from '@main/files/whole-file'
import { combineStops, type Service } from '@main/lifecycle'
import { serveMedia } from '@main/offline/recordings/audio/serve-media'
import { successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { safeSend } from '@main/window/push'
import { AppError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { ShellWindow } from '@shell/api'
import { onRecordingInterrupted } from '../state'
import { deleteSession, discardSession } from './discard'
import { getDiskSpace } from './disk-space'
import { finishWithSound } from './finish'
import { ScreenRecordingManager } from './manager'
import { parseScreenshots } from './screenshot-list'
import { removeLeftCopies } from './seekable-copy'
import { type FindTranscript, listSessions } from './session-list'
import { removeLeftFilms, trimSession } from './trim'
import { type FindReader, UploadedFolders } from './uploaded-folders'
import { markUploaded, openUploadFile, readUploadRange } from './uploads'

export interface ScreenRecordings extends Service {
  manager: ScreenRecordingManager
}

const { sessionId } = schemas

/** Look into the queue of transcriptions on this computer. */
interface LocalJobs {
  findReader: FindReader
  findTranscript: FindTranscript
}

export function startScreenRecordings(jobs: LocalJobs, measureSpace = getDiskSpace): ScreenRecordings {
  const manager = new ScreenRecordingManager()
  const folders = new UploadedFolders(jobs.findReader)
  const stopListening = combineStops(
    serveCapture(manager, measureSpace),
    serveSessions(manager, folders, jobs),
    serveScreenMedia(),
    onRecordingInterrupted(({ kind, reason }) => {
      if (kind === 'screen') manager.stopForOwnerLoss(reason)
    }),
  )
  return {
    manager,
    async afterStartUp() {
      await removeLeftCopies((id) => manager.isCapturing(id))
      await removeLeftFilms(jobs.findReader)
      await folders.releaseHeldUploads()
    },
    async stop() {
      stopListening()
      folders.stop()
      await manager.stopAll()
    },
  }
}

function serveCapture(manager: ScreenRecordingManager, measureSpace: typeof getDiskSpace) {
  return serve(screenCapture, {
    startRecording: { args: [schemas.startOptions], run: (page, options) => manager.start(page, options) },
    sendChunk: { args: [sessionId, schemas.chunk], run: (_, id, bytes) => manager.addChunk(id, bytes, 'video') },
    sendAudioChunk: { args: [sessionId, schemas.chunk], run: (_, id, bytes) => manager.addChunk(id, bytes, 'sound') },
    stopRecording: { args: [sessionId], run: (_, id) => manager.stop(id) },
    stopVideoCapture: { args: [sessionId], run: (_, id) => manager.join(id, 'stop-video-capture') },
    muxCanvasVideo: { args: [sessionId], run: (_, id) => manager.join(id, 'mux-canvas-video') },
    convertToMp4: { args: [sessionId], run: (_, id) => manager.convert(id) },
    releaseOwner: (page) => manager.releaseOwner(page),
    setAudioLatency: {
      args: [sessionId, schemas.latency],
      run: (_, id, seconds) => manager.setAudioLatency(id, seconds),
    },
    setPictureLag: {
      args: [sessionId, schemas.seconds],
      run: (_, id, seconds) => manager.setPictureLag(id, seconds),
    },
    setStartChoices: {
      args: [sessionId, schemas.startEngine, schemas.language, schemas.sourceName],
      run: (_, id, engine, language, sourceName) => manager.setStartChoices(id, engine, language, sourceName),
    },
    async getDiskSpace() {
      const space = await measureSpace()
      if (!space.low) return space
      // A page ends its recording when there is no room left, so all that can be spared goes first.
      await manager.giveUpCopies()
      return measureSpace()
    },
  })
}

function serveSessions(
  manager: ScreenRecordingManager,
  folders: UploadedFolders,
  { findReader, findTranscript }: LocalJobs,
) {
  const isCapturing = (id: string) => manager.isCapturing(id)
  return serve(screenSessions, {
    getSessions: {
      args: [schemas.limit],
      run: valueOr([], (_, limit = 10) => listSessions(limit, { isCapturing, findTranscript })),
    },
    getSession: {
      args: [sessionId],
      async run(_, id) {
        const session = getSession(getDatabase(), getCurrentUserId(), id)
        return session && finishWithSound(session)
      },
    },
    discardRecording: {
      args: [sessionId],
      async run(_, id) {
        if (await manager.discard(id)) return { discarded: 'active' }
        await discardSession(manager.resolveSession(id, 'discard'))
        return { discarded: 'stored' }
      },
    },
    deleteSession: {
      args: [sessionId],
      run: successReply(async (_, id) => {
        const session = manager.resolveStoppedSession(id, 'delete-session')
        manager.forget(id)
        await deleteSession(session)
      }),
    },
    trimVideo: {
      args: [sessionId, schemas.seconds, schemas.seconds],
      run: (page, id, start, end) =>
        trimSession(
          manager.resolveStoppedSession(id, 'trim'),
          { start, end },
          { findReader, onProgress: (percent) => safeSend(page, screenSessions.onEncodingProgress, percent, id) },
        ),
    },
    openUploadFile: { args: [sessionId, schemas.uploadKind], run: openUploadFile },
    readUploadRange: {
      args: [sessionId, schemas.uploadKind, schemas.offset, schemas.offset],
      run: (_, id, kind, start, end) => readUploadRange(id, kind, start, end),
    },
    markUploaded: {
      args: [sessionId, schemas.mediaIds],
      async run(_, id, ids) {
        const released = await markUploaded(manager.resolveStoppedSession(id, 'mark-uploaded'), ids, folders)
        manager.forget(id)
        return { released }
      },
    },
    saveLocally: {
      args: [sessionId],
      async run(page, id) {
        const { mp4_path: filmPath } = await finishWithSound(manager.resolveStoppedSession(id, 'save-locally'))
        if (!filmPath) throw new AppError('NOT_FOUND', 'No MP4 to save')
        const filePath = await saveVideo(filmPath, page.window)
        return filePath ? { saved: true, filePath } : { saved: false }
      },
    },
  })
}

/** The films and screenshots of screen recordings, for the pages that show them. */
function serveScreenMedia(): Unsubscribe {
  return combineStops(
    serveMedia('recording', (db, userId, { sessionId }) => {
      const session = getSession(db, userId, sessionId)
      return session?.status === 'discarded' ? null : existingFile(parseOwnPath(session?.mp4_path, ['recordings']))
    }),
    serveMedia('screenshot', (db, userId, { screenshotId }) => {
      const shots = getSessionsMentioning(db, userId, screenshotId).flatMap(parseScreenshots)
      const shot = shots.find(({ id }) => id === screenshotId)
      return existingFile(parseOwnPath(shot?.filePath, ['recordings']))
    }),
  )
}

/** Returns the path that the person chose, or null. */
async function saveVideo(filmPath: string, parent: ShellWindow): Promise<string | null> {
  const extension = extname(filmPath)
  const filePath = await getShell().dialogs.showSaveDialog({
    title: mainText('saveVideoButton'),
    defaultPath: mainText('videoFileName', exportStamp(new Date())).replace(/[\\/:*?"<>|]/g, '-') + extension,
    filters: [
      { name: mainText(extension === '.mp4' ? 'mp4VideoFilter' : 'videoFiles'), extensions: [extension.slice(1)] },
    ],
    parent,
  })
  if (filePath) await writeWholeFile(filePath, createReadStream(filmPath))
  return filePath
}
