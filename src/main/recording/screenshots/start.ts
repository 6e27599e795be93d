/*
 * Answers the page's screenshot calls by handing them to one `Screenshots`, which works on the
 * manager of the screen recordings. Each entry names the schemas for its arguments and a `run`
 * that gets the calling page first. What touches the world outside the recording's folder is
 * settled here: whether a path was granted, which folder the person picks, and showing that folder
 * afterwards. `Screenshots` itself knows nothing of pages or dialogs.
 */
import { screenshots } from '@bridge/namespaces/recorder'
import * as schemas from '@bridge/schemas/screen-recorder'
import { runInBackground } from '@main/background'
import { parseGrantedPath } from '@main/files/granted-paths'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { AppError } from '@shared/errors'
import type { ShellPage } from '@shell/api'
import type { ScreenRecordings } from '../screen/start'
import { exportScreenshots, Screenshots } from './screenshots'

export function startScreenshots({ screenRecordings }: { screenRecordings: ScreenRecordings }): void {
  const shots = new Screenshots(screenRecordings.manager)
  const { sessionId, screenshotId } = schemas

  serve(screenshots, {
    saveScreenshot: {
      args: [sessionId, schemas.newScreenshot],
      run: (_, session, picture) => shots.save(session, picture),
    },
    deleteScreenshot: { args: [sessionId, screenshotId], run: (_, session, id) => shots.delete(session, id) },
    saveScreenshotTo: {
      args: [sessionId, screenshotId, schemas.path],
      async run(page, session, id, filePath) {
        // The path comes from the page, so it has to be one granted to this page for writing.
        // Without this check a page could have a file written anywhere.
        const path = parseGrantedPath(page, filePath, 'write')
        if (!path) throw new AppError('BAD_INPUT', 'This path was not chosen in a save dialog')
        await shots.saveTo(session, id, path)
        return { saved: true }
      },
    },
    updateScreenshotCrop: {
      args: [sessionId, screenshotId, schemas.dataUrl, schemas.pixels, schemas.pixels],
      async run(_, session, id, dataUrl, width, height) {
        // `crop` returns nothing, so the reply is made here. A failure is thrown and does not
        // become `success: false`, unlike a reset that finds no original.
        await shots.crop(session, id, { dataUrl, width, height })
        return { success: true }
      },
    },
    resetScreenshotCrop: { args: [sessionId, screenshotId], run: (_, session, id) => shots.resetCrop(session, id) },
    readScreenshotForUpload: {
      args: [sessionId, screenshotId],
      run: (_, session, id) => shots.readForUpload(session, id),
    },
    saveAllScreenshots: { args: [sessionId], run: (page, session) => saveAll(page, shots, session) },
  })
}

/**
 * The folder comes straight from the dialog and not from the page, so it needs no check for a
 * granted path. The list is read before the dialog opens: pictures taken while it is open are not
 * exported.
 */
async function saveAll(page: ShellPage, shots: Screenshots, sessionId: string) {
  const list = shots.list(sessionId, 'save-all-screenshots')
  const { dialogs, outside } = getShell()
  if (list.length === 0) return { saved: false, count: 0 }
  const folder = await dialogs.showOpenDialog({
    title: mainText('chooseScreenshotsFolder'),
    kind: 'folder',
    button: mainText('saveHere'),
    parent: page.window,
  })
  // The person closed the dialog. The reply is the same as for an empty list.
  if (!folder) return { saved: false, count: 0 }
  // Can be lower than the length of the list, since pictures without a file are passed over.
  const count = await exportScreenshots(list, folder)
  // The reply does not wait for the folder to open, and the pictures count as saved whether or not
  // it does.
  runInBackground('[Screenshots] showing the folder', () => outside.openPath(folder))
  return { saved: true, count, folder }
}
