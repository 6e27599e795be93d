import { nav } from '@bridge/namespaces/nav'
import { hotkeyToggleRecording, tray } from '@bridge/namespaces/tray'
import { testModels } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectCapturing, startButton, startMeeting } from '../support/meeting-steps'
import { expectAt, expectFocused } from '../support/page-steps'

const SLOW = { timeout: 90_000 }
vi.setConfig({ testTimeout: 240_000 })

const meetingRows = (page: Page) => page.evaluate(() => desktopAPI.meetingSessions.list())
const stopButton = (page: Page) => page.getByRole('button', { name: /^Stop/ })

test('from Home to a cloud meeting: a silent microphone is refused, two clicks start one, it outlasts Back, and the tray stops it', async () => {
  const sound = await startSoundServer()
  const { app, page } = await launchSignedIn({ controlled: true, env: sound.env })
  await page.getByRole('main').getByRole('link', { name: 'Record', exact: true }).click()
  await expectFocused(page).toBe('Start recording')
  await page.getByLabel('Title').fill('Harbour bridge')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('The microphone sends only silence').waitFor(SLOW)
  await expect.poll(() => meetingRows(page)).toEqual([])

  sound.microphone.addRoomNoise()
  await startButton(page).dblclick()
  await expectCapturing(page)
  await app.control.push(nav.onHistoryStep, 'back')
  await expectAt(page, '/')
  await sound.microphone.play(sentence('leader'))
  await app.control.push(nav.onHistoryStep, 'forward')
  await page
    .locator('[data-utterance]')
    .filter({ hasText: /\w+ \w+/ })
    .first()
    .waitFor(SLOW)
  expect(await meetingRows(page)).toMatchObject([{ title: 'Harbour bridge', processing_scope: 'cloud' }])

  // The save may ask about cloud AI at any moment.
  await page.addLocatorHandler(page.locator('[data-ai-consent]'), () => page.keyboard.press('Escape'))
  await page.locator('[data-nav=home]').click()
  await expectAt(page, '/')
  await app.control.push(tray.onToggleRecording)
  await expect.poll(sound.countCaptures, SLOW).toBe(0)
  await expect.poll(() => meetingRows(page), SLOW).toMatchObject([{ status: 'completed' }])
  await startMeeting(page, { engine: 'cloud' })
  expect(await page.locator('[data-utterance]').count()).toBe(0)
})

test('the shortcut waits on Cloud and starts by itself on this computer; a reload never opens the microphone', async () => {
  const sound = await startSoundServer()
  const { app, page, cloud } = await launchSignedIn({
    controlled: true,
    env: sound.env,
    prepare: ({ cloud }) =>
      writeModelsSource(cloud.modelsSource, { transcription: null, 'whisper-large-v3-turbo': testModels.whisperNotes }),
  })
  await app.control.push(hotkeyToggleRecording)
  await page.getByRole('radio', { name: /^This computer/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Set up' }).click()
  await page.getByRole('radio', { name: /^This computer.*Ready$/, checked: true }).waitFor(SLOW)
  expect(await meetingRows(page)).toEqual([])

  await page.locator('[data-nav=home]').click()
  await app.control.push(hotkeyToggleRecording)
  await expectCapturing(page)
  await stopButton(page).waitFor()
  await expectAt(page, '/record')

  await page.reload()
  await startButton(page).waitFor()
  await expect.poll(sound.countCaptures).toBe(0)
  expect(await meetingRows(page)).toMatchObject([{ processing_scope: 'local' }])
  expect(cloud.requests.filter(({ path }) => path.endsWith('/streaming/session'))).toEqual([])
})
