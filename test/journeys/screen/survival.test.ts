/*
 * Takes one recording through a kill while it records, then through a lost network and a second
 * kill while it is sent. The screen shows and sounds a count of seconds, so a second in the
 * uploaded files can be matched with the same second of the original. What is needed for
 * comparison is read early, because the recording's folder is deleted once the cloud has
 * everything. At the end the cloud's files must equal the local ones byte for byte, and nothing
 * may have been sent twice.
 */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { Media } from '@shared/cloud/uploads'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud'
import { appendVoid } from '@test/fixtures/screen-recording'
import { startSoundServer } from '@test/fixtures/sound-server'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { countSeconds, readBrightness, readTones } from '../support/counted-seconds'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { untilClockShows } from '../support/page-steps'
import { sentAgain } from '../support/sent-again'

const MIB = 1024 * 1024

const digest = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex')
const readSession = (page: Page) => page.evaluate(async () => (await desktopAPI.recorder.getSessions(1))[0])

/** Where the service keeps the file. */
async function mediaPath(cloud: TestCloud, account: TestAccount, id: string): Promise<string> {
  // Without a stored path the result is the folder of objects itself, and reading that as a file
  // throws.
  const { storage_path } = (await cloud.call<Media>(account, 'GET', `/media/${id}`)).body
  return join(cloud.dataDir, 'objects', storage_path ?? '')
}

async function openScreenTab(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').waitFor()
  await page.evaluate(() => {
    location.hash = '/record?tab=screen'
  })
  // Home has a "Record" too, and stays on screen until the page has loaded.
  await page.getByRole('heading', { level: 1, name: 'Record' }).waitFor()
}

/** Keeps what lies between seconds 5 and 20. */
async function trim(page: Page): Promise<void> {
  const [start, end] = ['Start', 'End'].map((edge) => page.getByRole('slider', { name: `${edge} of what you keep` }))
  await page.getByRole('button', { name: 'Trim optional' }).click()
  for (let count = 0; count < 5; count++) await start?.press('ArrowRight')
  // How much survives the kill varies, so the end handle is first sent to its lowest place and
  // counted up from there. Counting down from the end, as with a recording of known length, would
  // land somewhere else each time.
  for (const key of ['Home', 'PageUp', ...Array(4).fill('ArrowRight')]) await end?.press(key)
  await page.getByText('Keeps 0:15, from 0:05 to 0:20').waitFor()
  await page.getByRole('button', { name: 'Trim', exact: true }).click()
}

test('a screen recording outlives a kill while it records, and a lost network and a kill while it is sent', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const { env } = await startSoundServer()
  const { app, page, computer, cloud, account } = await launchSignedIn({ display, env })
  await openScreenTab(page)
  await countSeconds(page)
  // The first Record opens the choice of a screen, and the second starts the recording.
  for (const name of ['Record', 'Screen 1', 'Record']) await page.getByRole('button', { name, exact: true }).click()
  await untilClockShows(page, 25)
  // Nothing is stopped or finished first, so the next launch has only what was already on disk.
  await app.killAll()

  const { app: nextApp, page: editor } = await launchApp(computer)
  await openScreenTab(editor)
  await editor.getByRole('link', { name: /^Screen 1/ }).click()
  const video = editor.getByLabel('Video of the recording')
  // A busy computer had some seconds still to encode.
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.duration)).toBeGreaterThan(20)
  const recorded = await readSession(editor)
  const folder = recorded?.temp_dir ?? ''
  // The reference is read from the untrimmed film. It cannot be read later, as trimming gives the
  // session another file and sending removes the folder.
  const counted = readBrightness(recorded?.mp4_path ?? '')
  const tones = readTones(recorded?.mp4_path ?? '')

  await trim(editor)
  // So that the film goes in three parts.
  const readPath = async () => (await readSession(editor))?.mp4_path
  // The session must already point to the trimmed film, or the filling would be added to the wrong
  // file.
  await expect.poll(readPath).toMatch(/trimmed/)
  appendVoid((await readPath()) ?? '', 16 * MIB)
  const parts = () => cloud.requestsTo('/storage/uploads').map(({ status }) => status)
  // One upload request gets through and the next is left hanging. The poll below waits for both,
  // an answered 200 and an unanswered null, so that the cloud stops in the middle of a film.
  cloud.fail({ kind: 'hang', path: '/storage/uploads', skip: 1 })
  await editor.getByRole('button', { name: 'Save or send' }).last().click()
  await editor.getByRole('button', { name: 'Send', exact: true }).click()
  await expect.poll(parts).toEqual(expect.arrayContaining([200, null]))
  await cloud.stop()
  // Taken after the network is lost and before the folder can be deleted. The later comparison is
  // of whole lists, so the folder has to hold just the two files that are sent.
  const left = readdirSync(folder).map((name) => digest(join(folder, name)))
  await nextApp.killAll()

  await cloud.start()
  // Transcription is held back to show the order: the folder has to be there until the cloud has
  // answered this request, and goes only after the release.
  const release = cloud.fail({ kind: 'hang', path: '/transcribe' })
  const { page: last } = await launchApp(computer)
  const transcriptions = () => cloud.requestsTo('/transcribe').filter(({ method }) => method === 'POST')
  await expect.poll(transcriptions).toHaveLength(1)
  expect(existsSync(folder)).toBe(true)
  release()
  await expect.poll(() => existsSync(folder)).toBe(false)
  expect(await readSession(last)).toMatchObject({ status: 'uploaded' })
  // After two launches and a cut connection there is still one request for transcription, and no
  // part that had arrived went out again.
  expect([sentAgain(cloud), transcriptions().length]).toEqual([[], 1])

  const { sessions } = (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body
  expect(sessions).toHaveLength(1)
  const media = await Promise.all(
    [sessions[0]?.audio_media_id, sessions[0]?.video_media_id].map((id) => mediaPath(cloud, account, id ?? '')),
  )
  // Sorting leaves out of account which file is sound and which is film. It works on new arrays,
  // so media keeps its order and media[1] below is still the film.
  expect(media.map(digest).sort()).toEqual(left.sort())
  for (const heard of media.map(readTones)) {
    // The cut starts at 5, so second 3 of an uploaded file is compared with second 8 of the
    // original. Seconds without a clear tone on either side are skipped, and the next line asks
    // for at least eight pairs so that the check cannot pass on nearly nothing.
    const pairs = heard.map((tone, second) => [tone, tones[second + 5]]).filter(([tone, was]) => tone && was)
    expect(pairs.length).toBeGreaterThan(7)
    // One tone may give way to the next in the middle of a second.
    expect(pairs.filter(([tone, was]) => tone !== was).length, `${heard}, of ${tones}`).toBeLessThan(2)
  }
  // Only the 15 kept seconds are compared, again five seconds apart. A level counts as different
  // from a distance of 10, and one such second is tolerated.
  const shown = readBrightness(media[1] ?? '').slice(0, 15)
  // A busy computer draws several seconds late, and that may fall on the very moment that is compared.
  const differing = shown.filter((level, second) => Math.abs(level - (counted[second + 5] ?? 0)) >= 10)
  expect(differing.length, `${shown}, of ${counted}`).toBeLessThan(2)
})
