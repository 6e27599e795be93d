/*
 * Puts the screenshot reader into the running app: builds the service, connects it to recording
 * activity and answers the page's register, list and search calls. These calls are served from
 * here on, but reading on a timer begins with afterStartUp. Register and list give the same reply,
 * the engine's state with the texts of one transcript.
 */
import { type ScreenshotTexts, screenshotText } from '@bridge/namespaces/screenshot-text'
import * as schemas from '@bridge/schemas/screenshot-text'
import { forUser } from '@main/database/for-user'
import { listTranscriptShotText } from '@main/database/local/screenshot-text'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { combineStops, type Service } from '@main/lifecycle'
import { isRecording, onRecordingActivityChanged } from '@main/recording/is-recording'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import type { UserId } from '@shared/ids'
import { createOcrEngine } from './engine/create-engine'
import { fetchImage } from './image'
import { searchScreenshotText } from './search'
import { ScreenshotTextService } from './service'

export function startScreenshotText({ engine = createOcrEngine(getShell().app.platform) } = {}): Service {
  const service = new ScreenshotTextService({
    engine,
    isBusy: isRecording,
    // On unless the stored value is exactly "false", so a setting that was never saved counts as
    // on. Looked up at each question, so a change needs no restart.
    isEnabled: () => getSetting('screenshot_text_enabled') !== 'false',
    fetchImage,
  })
  const textsOf = (db: Db, userId: UserId, transcriptId: string): ScreenshotTexts => ({
    engine: service.engineStatus(),
    items: listTranscriptShotText(db, userId, transcriptId),
  })
  const stopListening = combineStops(
    onRecordingActivityChanged(() => service.pollBusy()),
    serve(screenshotText, {
      register: {
        args: [schemas.registration],
        run: okReply(
          forUser((db, userId, registration) => {
            // Done before the reply is put together, so text adopted from this computer is already
            // in it.
            service.registerCloud(userId, registration)
            return textsOf(db, userId, registration.transcriptId)
          }),
        ),
      },
      list: { args: [schemas.transcriptId], run: okReply(forUser(textsOf)) },
      search: { args: [schemas.query, schemas.limit], run: okReply(forUser(searchScreenshotText)) },
    }),
  )
  return {
    afterStartUp: () => service.start(),
    async stop() {
      // First, so that no recording change or page call reaches the service while it stops.
      stopListening()
      await service.stop()
    },
  }
}
