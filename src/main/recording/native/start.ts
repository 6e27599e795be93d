/*
 * Answers a page's calls about native video: whether it is supported, starting, pausing and
 * resuming it, sampling a frame and taking a still. One `NativeCaptures` serves these calls, and
 * the recording manager says which session each belongs to. Start, sample and still look the
 * session up by the calling page, which finds it only until it ends, while pause and resume go by
 * its id.
 */
import { existsSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import { nativeVideo } from '@bridge/namespaces/recorder'
import * as schemas from '@bridge/schemas/screen-recorder'
import type { Stop } from '@main/lifecycle'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import type { ScreenRecordings } from '../screen/start'
import { describeFailure, NativeCaptures } from './native-capture'
import { grabNativeScreenshot } from './screenshot'

export function startNativeVideo({ screenRecordings }: { screenRecordings: ScreenRecordings }): Stop {
  const { manager } = screenRecordings
  const { app } = getShell()
  const captures = new NativeCaptures({
    platform: app.platform,
    environment: process.env,
    // The manager reads the path and the sound's lead from the session's `nativeCapture`, so that
    // has to be set before this is called.
    storePicture: (session) => manager.storeNativePicture(session),
  })
  return serve(nativeVideo, {
    supportsNativeCapture() {
      const ffmpeg = resolveFfmpegPath()
      // A bare command name cannot be checked as a file, so it counts as present; only an absolute
      // path must exist.
      return app.platform === 'win32' && (!isAbsolute(ffmpeg) || existsSync(ffmpeg))
    },
    startVideoCapture: {
      args: [schemas.videoCapture],
      async run(page, capture) {
        const session = manager.sessionOf(page)
        if (app.platform !== 'win32' && app.platform !== 'darwin') {
          return { ok: false, error: 'not supported on this system' }
        }
        if (!session) return { ok: false, error: 'no recording is running' }
        return captures.start(session, capture).catch(describeFailure)
      },
    },
    pauseVideoCapture: {
      args: [schemas.sessionId],
      // Throws for an id that is not in memory, yet still accepts a session that has ended.
      run: (_, sessionId) => captures.pause(manager.requireSession(sessionId, 'pause-video-capture')),
    },
    resumeVideoCapture: {
      args: [schemas.sessionId, schemas.moment],
      run: (_, sessionId, audioStartEpochMs) =>
        captures.resume(manager.requireSession(sessionId, 'resume-video-capture'), audioStartEpochMs),
    },
    sampleChangeFrame: {
      args: [schemas.sessionId],
      run(page, sessionId) {
        const session = manager.sessionOf(page)
        if (app.platform !== 'win32') return { ok: false, error: 'native frame sampling is Windows-only' }
        // Without a session the left side is undefined, so this turns that case away too.
        if (session?.sessionId !== sessionId) return { ok: false, error: 'sessionId mismatch with active session' }
        return captures.sampleChange(session)
      },
    },
    captureNativeScreenshot: {
      args: [schemas.sessionId],
      async run(page, sessionId) {
        const session = manager.sessionOf(page)
        // A foreign or ended session gives null, which Windows refuses; macOS takes its picture
        // without a region.
        const region = session?.sessionId === sessionId ? captures.regionOf(session) : null
        return grabNativeScreenshot(app.platform, region).catch(describeFailure)
      },
    },
  })
}
