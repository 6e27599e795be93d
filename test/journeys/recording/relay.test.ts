/*
 * Makes cloud recordings in the page and checks that they get words and keep going when
 * connections break. The first test only waits for words; the second closes connections, stops and
 * restarts the cloud, and follows the recording through its state. One relay watcher is set before
 * the recording starts and a new one after the restart.
 */
import { watchRelay } from '@test/fixtures/cloud/watch-relay'
import { speech } from '@test/fixtures/engines'
import { startSoundServer } from '@test/fixtures/sound-server'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { signUp } from '../support/own-browser'

const SLOWLY = { timeout: 120_000 }

/**
 * Gives back a reader instead of a state, so that each poll sees the current one.
 */
async function startRecording(page: Page) {
  await loadPageModules(page)
  await page.evaluate(() => pageModules.recordingManager.start('microphone', { language: 'en' }))
  return () => page.evaluate(() => pageModules.recordingManager.getState())
}

test("a first recording gets words from the application's own service, with nothing downloaded", async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { app, page } = await launchApp({ home: temporaryFolder(), controlled: true, env: sound.env })
  await signUp(app, { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' })
  await page.locator('[data-user-menu]').waitFor()
  const readState = await startRecording(page)
  // Not awaited, so that the transcript is polled while the speech plays; a playback that fails is
  // ignored here.
  void sound.microphone.play(speech.people.path).catch(() => {})
  await expect.poll(async () => (await readState()).transcript, SLOWLY).toMatch(/\w+ \w+ \w+/)
})

test('a recording outlasts a close in its pause and a restart of the service, and keeps its sound after a refusal', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page, cloud } = await launchSignedIn({ controlled: true, env: sound.env })
  const before = watchRelay(cloud)
  const readState = await startRecording(page)

  await page.evaluate(() => pageModules.recordingManager.pause())
  await expect.poll(() => before.connections[0]?.commands).toEqual(['ForceEndpoint'])
  before.close(3005, 'Inactivity')
  // 3 is CLOSED in a WebSocket, so the resume comes only after the first connection has really
  // ended, and must open a second one.
  await expect.poll(() => before.connections[0]?.socket.readyState).toBe(3)
  await page.evaluate(() => pageModules.recordingManager.resume())
  await expect.poll(() => before.connections[1]?.pcm.length).toBeGreaterThan(0)

  await cloud.stop()
  await expect.poll(readState).toMatchObject({ status: 'recording', isReconnecting: true })
  await cloud.start()
  const after = watchRelay(cloud)
  void sound.microphone.play(speech.people.path).catch(() => {})
  await expect.poll(async () => (await readState()).segments.at(-1)?.turnOrder, SLOWLY).toBeGreaterThanOrEqual(200_000)

  after.close(1008, 'rate limit')
  await expect.poll(readState).toMatchObject({ status: 'error', error: expect.stringContaining('Too many') })
  // The recording is in its error state by now, yet the stop must still return a transcript id.
  expect(await page.evaluate(() => pageModules.recordingManager.stop())).toHaveProperty('transcriptId')
})
