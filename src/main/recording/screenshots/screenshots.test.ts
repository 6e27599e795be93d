/*
 * Runs the screenshot calls of the recorder from the page's side down to real files on disk.
 * `setUp` starts the recording area and the screenshots on top of it, begins one recording, and
 * hands out `save` and `stored`, which are bound to that first recording. The tests then compare
 * three things: the reply, the list kept with the session, and the files in its folder. `start` is
 * handed out as well, so that a test can begin a second recording while `save` still names the
 * first.
 */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { findActiveJobUsingDir, findRecordingMadeInDir } from '@main/offline/jobs/queue/find-jobs'
import { setCurrentUserId } from '@main/session'
import { startUserFiles } from '@main/user-files/serve'
import { setMainWindow } from '@main/window/main-window'
import { mediaAddress } from '@shared/recordings/media-address'
import type { NewScreenshot, ScreenshotMeta } from '@shared/recordings/screen-session'
import { BEN } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { startScreenRecordings } from '../screen/start'
import { startScreenshots } from './start'

/** As much of a PNG as anything here looks at. */
const png = (content: string) =>
  `data:image/png;base64,${Buffer.from(`\x89PNG${content}`, 'latin1').toString('base64')}`
/**
 * The content doubles as a marker: it is found again in the data address after a reset and in the
 * exported file.
 */
const FULL = png('the whole screen')

/**
 * The recordings must start before the screenshots, which take their manager from them. The main
 * window is set first as well. `onTestFinished` stops the recordings also when a test fails
 * halfway.
 */
async function setUp() {
  const { desktop, shell } = setUpStoredData()
  startUserFiles()
  setMainWindow(shell.openWindow())
  const screenRecordings = startScreenRecordings({
    findReader: findActiveJobUsingDir,
    findTranscript: findRecordingMadeInDir,
  })
  startScreenshots({ screenRecordings })
  onTestFinished(async () => screenRecordings.stop?.())
  const { recorder } = desktop
  const start = () => recorder.startRecording({ mimeType: 'video/webm', nativeVideo: false, canvasVideo: false })
  const { sessionId } = await start()
  // Each test overrides only what it is about. The default is a picture at 1000 ms of 1600 by 900.
  const save = (shot: Partial<NewScreenshot> = {}) =>
    recorder.saveScreenshot(sessionId, { dataUrl: FULL, timestamp: 1000, width: 1600, height: 900, ...shot })
  // Reads the list as the page gets it, from the JSON text in the session, and not from what
  // `save` returned. A missing session counts as an empty list.
  const stored = async (): Promise<ScreenshotMeta[]> =>
    JSON.parse((await recorder.getSession(sessionId))?.screenshots ?? '[]')
  return { desktop, shell, recorder, sessionId, start, save, stored }
}

test('a screenshot is stored by the time of the reply, and shown to its owner alone', async () => {
  const { shell, recorder, sessionId, start, save, stored } = await setUp()
  // The later moment is saved first, 5000 before 2000, so the expected order below can only come
  // from sorting by timestamp.
  const [manual, automatic] = [await save({ timestamp: 5000 }), await save({ timestamp: 2000, auto: true })]
  expect(await stored()).toEqual([automatic, manual])
  expect([manual.auto, automatic.auto]).toEqual([undefined, true])
  const address = mediaAddress({ kind: 'screenshot', screenshotId: manual.id })
  const shown = await shell.pages.fetch(address)
  expect([shown.headers.get('Content-Type'), await shown.text()]).toEqual(['image/png', expect.stringMatching(/PNG/)])
  // From here on another person is signed in. The same address answers 404, and the session of the
  // first person reads as null.
  setCurrentUserId(BEN)
  expect((await shell.pages.fetch(address)).status).toBe(404)

  // The second recording makes the id that `save` holds a stale one, which is refused by its code
  // at the start of the message.
  await start()
  await expect(save()).rejects.toThrow(/^SESSION_MISMATCH/)
  expect(await recorder.getSession(sessionId)).toBeNull()
})

test('what is no picture is refused before a file is touched', async () => {
  const { recorder, sessionId, save, stored } = await setUp()
  const shot = await save()
  // `data:,` is a valid address with nothing in it. The crop below is refused before its original
  // is copied, so the stored shot has gained no original fields.
  await expect(save({ dataUrl: 'data:,' })).rejects.toThrow('no picture')
  await expect(recorder.updateScreenshotCrop(sessionId, shot.id, 'data:,', 1, 1)).rejects.toThrow('no picture')
  expect([await stored(), existsSync(shot.filePath)]).toEqual([[shot], true])
})

test('a crop can be undone, also after a second one', async () => {
  const { recorder, sessionId, save, stored } = await setUp()
  const shot = await save()
  // Without an earlier crop there is nothing to restore. That is an answer with `success: false`
  // and not an error.
  expect(await recorder.resetScreenshotCrop(sessionId, shot.id)).toMatchObject({ success: false })
  await recorder.updateScreenshotCrop(sessionId, shot.id, png('half'), 800, 900)
  await recorder.updateScreenshotCrop(sessionId, shot.id, png('a corner'), 80, 90)
  // After the second crop the original size is still 1600 by 900 and not 800 by 900: only the
  // first crop keeps an original.
  expect(await stored()).toMatchObject([{ width: 80, height: 90, originalWidth: 1600, originalHeight: 900 }])
  const read = await recorder.readScreenshotForUpload(sessionId, shot.id)
  expect(read).toEqual({ dataUrl: png('a corner'), timestamp: 1000, width: 80, height: 90 })

  const restored = { success: true, dataUrl: FULL, width: 1600, height: 900 }
  expect(await recorder.resetScreenshotCrop(sessionId, shot.id)).toEqual(restored)
  // The list equals the shot as first saved, without original fields, and the copy of the original
  // has left the folder.
  expect([await stored(), readdirSync(join(shot.filePath, '..'))]).toEqual([[shot], [`${shot.id}.png`]])
})

test('screenshots are saved where the person wants them, and a deleted one is gone', async () => {
  const { desktop, shell, recorder, sessionId, save, stored } = await setUp()
  // The first two fall in the same second, so both are named 1m01s and the later one gets (2). An
  // hour is written as 60m00s. The last one loses its file before the export.
  const [first, second, third, gone] = [
    await save({ timestamp: 61_500 }),
    await save({ timestamp: 61_900 }),
    await save({ timestamp: 3_600_000 }),
    await save(),
  ]
  const folder = temporaryFolder()
  const target = join(folder, 'one.png')
  // A path counts only after the save dialog has returned it, so the same call fails here and
  // succeeds below.
  await expect(recorder.saveScreenshotTo(sessionId, first.id, target)).rejects.toThrow('not chosen')
  shell.dialogs.answerSaveDialog(target)
  await desktop.file.showSaveDialog()
  expect(await recorder.saveScreenshotTo(sessionId, first.id, target)).toEqual({ saved: true })
  expect(readFileSync(target, 'latin1')).toContain('the whole screen')

  // The list still names this picture. The export passes over it and counts three, and deleting it
  // later works without its file.
  rmSync(gone.filePath)
  shell.dialogs.answerOpenDialog(folder)
  expect(await recorder.saveAllScreenshots(sessionId)).toEqual({ saved: true, count: 3, folder })
  const name = /^Quorvel Screenshot - \d{4}-\d\d-\d\d - \d\d\.\d\d - (1m01s|1m01s \(2\)|60m00s)\.png$/
  // The folder also holds `one.png` from the single save, so only names of the export are counted.
  expect(readdirSync(folder).filter((each) => name.test(each))).toHaveLength(3)

  // Gives the first picture a second file, so that the empty folder below proves that the original
  // is deleted too.
  await recorder.updateScreenshotCrop(sessionId, first.id, png('half'), 800, 900)
  for (const { id } of [first, second, third, gone]) await recorder.deleteScreenshot(sessionId, id)
  await recorder.deleteScreenshot(sessionId, 'unknown')
  expect([await stored(), readdirSync(join(first.filePath, '..'))]).toEqual([[], []])
  // With an empty list no dialog is asked for, and the reply names no folder.
  expect(await recorder.saveAllScreenshots(sessionId)).toEqual({ saved: false, count: 0 })
})
