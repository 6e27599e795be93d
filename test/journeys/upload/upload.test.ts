/*
 * Drives the page's own upload functions inside a launched application, without going through an
 * upload form. The first test saves the same short clip twice and reads its transcript, before and
 * after a speech model is installed. The second makes the last request of a large upload fail
 * once, reloads the page and sends again. Both reach the functions through `pageModules`, so
 * `loadPageModules` has to run first, and once more after a reload, which discards the page's
 * globals.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { signUp } from '../support/own-browser'
import { expectAt } from '../support/page-steps'

const SECONDS = 3.2
/** One sentence. Written to a pipe, so without a length, as a page writes it. */
const WEBM = [
  ...execFileSync('ffmpeg', ['-v', 'error', '-i', speech.people.path, '-t', `${SECONDS}`, '-f', 'webm', '-']),
]

/**
 * Saves the clip in the page, then polls its transcript and returns it. `failed` ends the wait as
 * well as `completed`, so a failure reaches the caller at once instead of using up the 90 seconds.
 */
async function saveWithoutText(page: Page, save: 'saveLiveRecording' | 'multipartUploadAudio') {
  const ids = await page.evaluate(
    async ({ bytes, seconds, save }) => {
      const { sessionId } = await pageModules.createStreamingSession({})
      const audio = new Blob([Uint8Array.from(bytes)], { type: 'audio/webm;codecs=opus' })
      return pageModules[save](sessionId, audio, [], seconds, 'Conference call.webm')
    },
    { bytes: WEBM, seconds: SECONDS, save },
  )
  const read = () => page.evaluate((id) => pageModules.getTranscript(id), ids.transcriptId)
  await expect.poll(async () => (await read()).status, { timeout: 90_000 }).toMatch(/completed|failed/)
  return read()
}

test("the application's own service transcribes at once, and with whisper when that is installed", async () => {
  const home = temporaryFolder()
  writeModelsSource(join(home, 'models-source'))
  const { app, page } = await launchApp({ home, controlled: true })
  await signUp(app, { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' })
  await page.locator('[data-user-menu]').waitFor()
  await loadPageModules(page)

  const first = await saveWithoutText(page, 'multipartUploadAudio')
  expect(first).toMatchObject({ speechModel: 'pocketsphinx', fullText: expect.stringMatching(/^the conference will/) })
  const playedSeconds = await page.evaluate(async (id) => {
    // Muted, because a browser may refuse to start audible sound without a user gesture. The clip
    // carries no length of its own, so a file served unchanged would report an infinite duration;
    // the check accepts less than 0.05 seconds of difference.
    const player = new Audio((await pageModules.getMedia(id)).audioDownloadUrl)
    player.muted = true
    await player.play()
    return player.duration
  }, first.mediaId)
  expect(playedSeconds).toBeCloseTo(SECONDS, 1)

  const announcement = page.getByText('Cloud transcription is using a basic recognizer')
  await announcement.waitFor()
  await page.getByRole('link', { name: 'Download a speech model' }).click()
  await expectAt(page, '/settings?section=offline')
  await page.evaluate(async () => {
    await desktopAPI.engine.install()
    await desktopAPI.offline.models.refreshManifest()
    await desktopAPI.offline.models.startDownload({ modelId: 'whisper-small' })
  })
  // Saving again before the announcement has gone could still meet the basic recognizer.
  await announcement.waitFor({ state: 'detached' })
  const second = await saveWithoutText(page, 'saveLiveRecording')
  expect(second.speechModel).toBe('whisper-small')
  await page.evaluate((id) => location.assign(`#/transcripts/${id}`), second.id)
  await page.getByText('The conference will begin when the leader arrives.').waitFor()
})

test('a leg whose upload broke goes on from its held parts after a reload', async () => {
  const { page, cloud } = await launchSignedIn({ controlled: true })
  const sizeBytes = 9 * 1024 * 1024
  async function sendVideo() {
    await loadPageModules(page)
    return page.evaluate(async (size) => {
      const { useUploadStore, ensureLegUploaded, uploadApiFor } = pageModules
      const store = useUploadStore.getState()
      await store.loadFromDb()
      // Asks the store anew on each call, because `store` is a snapshot and its queue would not
      // show later updates.
      const current = () => useUploadStore.getState().queue[0] ?? (undefined as never)
      const file = { size, read: async (start: number, end: number) => new Uint8Array(end - start) }
      const startData = { filename: 'Demo.webm', contentType: 'video/webm', sourceType: 'desktop-screen-recording' }
      // Writes to the store and to the database. Only the database outlives the reload, and
      // `loadFromDb` brings the progress back from it.
      const persist = (updates: object) => {
        store.updateItem('row', updates)
        return store.syncUpdateToDb('row', updates)
      }
      return ensureLegUploaded('video', file, startData, { current, persist, api: uploadApiFor({}) })
    }, sizeBytes)
  }
  await page.evaluate(() => desktopAPI.uploadQueue.enqueue({ id: 'row', session_id: 'rec-1', friendly_name: 'Demo' }))
  cloud.fail({ kind: 'status', status: 503, path: '/upload/complete', times: 1 })
  await expect(sendVideo()).rejects.toThrow('failed on command')

  await page.reload()
  await page.locator('[data-user-menu]').waitFor()
  const { mediaId } = await sendVideo()
  // Counted over both attempts: the second one neither starts another upload nor sends the two
  // stored parts again, so only the completion is repeated.
  expect([cloud.requestsTo('/upload/start').length, cloud.requestsTo('/storage/uploads').length]).toEqual([1, 2])
  expect(await page.evaluate(() => desktopAPI.uploadQueue.getAll())).toMatchObject([{ video_media_id: mediaId }])
  const { downloadUrl = '' } = await page.evaluate((id) => pageModules.getMedia(id), mediaId)
  expect((await (await fetch(downloadUrl)).arrayBuffer()).byteLength).toBe(sizeBytes)
})
