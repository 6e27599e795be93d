import { screenCapture, screenSessions } from '@bridge/namespaces/recorder'
import * as schemas from '@bridge/schemas/screen-recorder'
import type { Service } from '@main/lifecycle'
import { successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { safeSend } from '@main/window/push'
import { ScreenRecordingManager } from './manager'
import { serveScreenMedia } from './media'
import { getDiskSpace, StoredSessions } from './stored-sessions'

export interface ScreenRecordings extends Service {
  manager: ScreenRecordingManager
}

export function startScreenRecordings(): ScreenRecordings {
  const manager = new ScreenRecordingManager()
  const sessions = new StoredSessions(manager)
  const { sessionId, chunk } = schemas

  serve(screenCapture, {
    startRecording: { args: [schemas.startOptions], run: (page, options) => manager.start(page, options) },
    sendChunk: { args: [sessionId, chunk], run: (_, id, bytes) => manager.addChunk(id, bytes, 'video') },
    sendAudioChunk: { args: [sessionId, chunk], run: (_, id, bytes) => manager.addChunk(id, bytes, 'sound') },
    stopRecording: { args: [sessionId], run: (_, id) => manager.stop(id) },
    stopVideoCapture: { args: [sessionId], run: (_, id) => manager.join(id, 'stop-video-capture') },
    muxCanvasVideo: { args: [sessionId], run: (_, id) => manager.join(id, 'mux-canvas-video') },
    convertToMp4: { args: [sessionId], run: (_, id) => manager.convert(id) },
    releaseOwner: (page) => manager.releaseOwner(page),
    setAudioLatency: {
      args: [sessionId, schemas.latency],
      run: (_, id, seconds) => manager.setAudioLatency(id, seconds),
    },
    getDiskSpace,
  })

  serve(screenSessions, {
    discardRecording: { args: [sessionId], run: (_, id) => sessions.discard(id) },
    trimVideo: {
      args: [sessionId, schemas.seconds, schemas.seconds],
      run: (page, id, start, end) =>
        sessions.trim(id, start, end, (percent) => safeSend(page, screenSessions.onEncodingProgress, percent)),
    },
    getSessions: { args: [schemas.limit], run: valueOr([], (_, limit) => sessions.list(limit)) },
    getSession: { args: [sessionId], run: (_, id) => sessions.get(id) },
    openUploadFile: {
      args: [sessionId, schemas.uploadKind],
      run: (_, id, kind) => sessions.openUploadFile(id, kind),
    },
    readUploadRange: {
      args: [sessionId, schemas.uploadKind, schemas.offset, schemas.offset],
      run: (_, id, kind, start, end) => sessions.readUploadRange(id, kind, start, end),
    },
    markUploaded: { args: [sessionId, schemas.mediaIds], run: (_, id, ids) => sessions.markUploaded(id, ids) },
    deleteSession: { args: [sessionId], run: successReply((_, id) => sessions.delete(id)) },
    saveLocally: { args: [sessionId], run: () => ({ saved: false }) },
  })
  serveScreenMedia()
  return { manager, stop: () => manager.stopAll() }
}
