import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { meetingScreenshots } from '@bridge/namespaces/meeting'
import { getOwnFolder } from '@main/files/own-folders'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFile } from '@main/files/whole-file'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import * as z from 'zod'
import { isSessionId } from '../recovery/files'
import { INVALID_SESSION_ID } from '../recovery/live-state'
import { captureScreen } from './capture-screen'

const NO_DISPLAY_CHOSEN = -1

export function serveScreenshots(): void {
  let displayIndex = NO_DISPLAY_CHOSEN
  serve(meetingScreenshots, {
    captureScreen: {
      args: [z.string().optional().catch(undefined)],
      run: (_, sourceId) => captureScreen(sourceId, displayIndex),
    },
    saveScreenshot: { args: [z.string().catch(''), z.string()], run: (_, id, dataUrl) => saveScreenshot(id, dataUrl) },
    setCaptureDisplay: {
      args: [z.int()],
      run: (_, index) => {
        displayIndex = index
        return { displayCount: getShell().displays.all().length }
      },
    },
  })
}

async function saveScreenshot(meetingSessionId: string, dataUrl: string) {
  if (!isSessionId(meetingSessionId)) return { error: INVALID_SESSION_ID }
  const folder = join(getOwnFolder('meeting'), meetingSessionId, 'images')
  const imageId = randomUUID()
  const filePath = join(folder, `${imageId}.png`)
  await mkdir(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
  const bytes = Buffer.from(dataUrl.replace(/^data:image\/\w+;base64,/, ''), 'base64')
  await writeWholeFile(filePath, bytes, { mode: OWNER_ONLY_FILE })
  return { imageId, filePath }
}
