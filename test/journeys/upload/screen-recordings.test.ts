import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { SessionsReply, WorkSession } from '@shared/cloud/sessions'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { speech } from '@test/fixtures/engines'
import { addScreenRecording, appendVoid } from '@test/fixtures/screen-recording'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { sentAgain } from '../support/sent-again'

const MIB = 1024 * 1024
/** Not the questions for a transcription's state, which come every few seconds. */
const UPLOADS = /\/(upload\/(start|complete|resume)|storage|screenshot\/media|transcribe$)/

/** Starts with recordings whose films go in two parts. A tone has no words that the cloud would transcribe. */
function launchWithRecordings(sessionIds: string[], { duration = 1, sound = '' } = {}) {
  return launchSignedIn({
    controlled: true,
    prepare({ account, userDataDir }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      for (const sessionId of sessionIds) {
        const recorded = { sessionId, userId: account.id, duration, sound, shotsAt: [0.5] }
        const soundPath = join(userDataDir, 'recordings/temp', sessionId, 'sound.webm')
        appendVoid(addScreenRecording(db, userDataDir, recorded, { temp_audio_path: soundPath }).path, 8 * MIB)
      }
      db.close()
    },
  })
}

async function send(page: Page, sessionId: string): Promise<void> {
  await loadPageModules(page)
  await page.evaluate(async (id) => {
    const session = { sessionId: id, mp4Path: `${id}.webm`, duration: 1 }
    await pageModules.sendRecording({ session, friendlyName: `${id}.webm`, kind: 'screen' })
  }, sessionId)
}

const readStatus = (page: Page, sessionId: string) =>
  page.evaluate(async (id) => (await desktopAPI.recorder.getSession(id))?.status, sessionId)

const readRows = (page: Page) => page.evaluate(() => desktopAPI.uploadQueue.getAll())
const readRow = async (page: Page) => (await readRows(page))[0]

async function expectUploaded(page: Page, sessionId: string): Promise<void> {
  await expect.poll(() => readStatus(page, sessionId), { timeout: 60_000 }).toBe('uploaded')
}

test('a recording whose page dies after any one of its requests arrives once, and other windows can cancel and retry it', async () => {
  const names = Array.from({ length: 9 }, (_, index) => `rec-${index}`)
  const { app, page, cloud, account } = await launchWithRecordings([...names, 'last'])
  for (const [skip, sessionId] of names.entries()) {
    const onHang = vi.fn()
    const release = cloud.fail({ kind: 'hang', afterWork: true, onHang, path: UPLOADS, skip, times: 1 })
    await send(page, sessionId)
    await expect.poll(() => onHang.mock.calls).toHaveLength(1)
    await page.reload()
    release()
    await expectUploaded(page, sessionId)
  }
  expect(sentAgain(cloud)).toEqual([])
  const { sessions } = (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body
  expect(sessions.map(({ name }) => name).sort()).toEqual([...names].sort())
  const started = cloud.requestsTo('/transcribe').filter(({ method, status }) => method === 'POST' && status === 200)
  expect(new Set(started.map(({ body }) => (body as { mediaId: string }).mediaId)).size).toBe(started.length)

  // Another window can cancel and retry, and goes on when the one that sends is gone.
  cloud.requests.length = 0
  const other = await app.openWindow('/transcripts')
  // Nobody can send before the window knows who they are.
  await other.locator('[data-user-menu]').waitFor()
  const hang = { kind: 'hang', thenCut: true, path: '/storage/uploads' } as const
  const release = cloud.fail(hang)
  await send(other, 'last')
  await expect.poll(() => cloud.requestsTo('/storage/uploads').length).toBeGreaterThan(0)

  await other.getByRole('button', { name: /running/ }).click()
  await other.getByRole('button', { name: 'Cancel' }).click()
  await other.getByText('You cancelled this upload.').waitFor()
  const mediaId = (await readRows(page)).find(({ session_id }) => session_id === 'last')?.video_pending_media_id
  await expect.poll(() => cloud.requestsTo('/upload/failed')).toMatchObject([{ body: { mediaId } }])
  // The window that was sending it has stopped.
  await page.getByRole('button', { name: /running/ }).waitFor({ state: 'detached' })
  release()
  const { length: sentBefore } = cloud.requestsTo('/storage/')

  const hold = cloud.fail(hang)
  await other.getByRole('button', { name: 'Retry' }).click()
  await expect.poll(() => cloud.requestsTo('/storage/').length).toBeGreaterThan(sentBefore)
  await page.goto('about:blank')
  hold()
  await expectUploaded(other, 'last')
  expect(sentAgain(cloud)).toEqual([])
  expect(cloud.requestsTo('/upload/start')).toHaveLength(2)
})

test('beside the notes panel, a reload sends nothing twice, and of a cancelled recording only the video goes again', async () => {
  const { app, page, cloud } = await launchWithRecordings(['rec-1', 'rec-2'])
  const parts = () => cloud.requestsTo('/storage/uploads')
  const countSounds = () => cloud.requestsTo('/storage/').length - parts().length
  await app.control.openNotesPanel()
  await app.findPage((url) => url.includes('#/meeting-notes'))

  // The second part of the first video, and both of the second.
  const hang = { kind: 'hang', path: '/storage/uploads' } as const
  cloud.fail({ ...hang, skip: 1, times: 1 })
  cloud.fail({ ...hang, skip: 2, times: 2 })
  await send(page, 'rec-1')
  await send(page, 'rec-2')
  await expect.poll(() => parts().map(({ status }) => status)).toEqual([200, null])
  await page.reload()
  await expectUploaded(page, 'rec-1')

  await expect.poll(() => parts().length).toBe(5)
  const mediaId = (await readRows(page)).find(({ session_id }) => session_id === 'rec-2')?.video_pending_media_id
  await page.getByRole('button', { name: /running/ }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByText('You cancelled this upload.').waitFor()
  const cancelled = { mediaId, error: 'cancelled_by_user' }
  await expect.poll(() => cloud.requestsTo('/upload/failed').at(-1)?.body).toEqual(cancelled)
  expect([parts().length, countSounds()]).toEqual([5, 2])

  await page.getByRole('button', { name: 'Retry' }).click()
  await expectUploaded(page, 'rec-2')
  expect([countSounds(), cloud.requestsTo('/upload/start').length, sentAgain(cloud)]).toEqual([2, 4, []])
})

test('a recording arrives once, with its words, although the service and then the computer went down', async () => {
  const { app, page, cloud, account, computer } = await launchWithRecordings(['rec-1'], {
    duration: 12,
    sound: speech.people.path,
  })
  cloud.fail({ kind: 'hang', path: '/storage/uploads', skip: 1 })
  await send(page, 'rec-1')
  await expect.poll(() => cloud.requestsTo('/storage/uploads').length).toBeGreaterThan(1)
  await cloud.stop()
  await expect.poll(async () => (await readRow(page))?.next_attempt_at, { timeout: 60_000 }).toBeGreaterThan(0)
  await app.kill()
  await cloud.start()

  const { page: again } = await launchApp(computer)
  await again.locator('[data-user-menu]').waitFor()
  await expectUploaded(again, 'rec-1')
  expect(sentAgain(cloud)).toEqual([])
  await expect.poll(() => existsSync(join(app.userDataDir, 'recordings/temp/rec-1'))).toBe(false)

  const sessions = async () => (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body.sessions
  await expect.poll(sessions, { timeout: 120_000 }).toMatchObject([{ name: 'rec-1', media_status: 'completed' }])
  const [{ transcript_id, audio_media_id }] = (await sessions()) as [WorkSession]
  const { transcript } = (await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${transcript_id}`)).body
  expect(transcript).toMatchObject({ mediaId: audio_media_id, screenshotCount: 1 })
  expect(transcript.fullText).toMatch(/conference/i)
})
