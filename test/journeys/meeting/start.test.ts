/*
 * Follows two newcomers from sign-up to finished meetings, one in the cloud and one on this
 * computer. The fake microphone supplies the speech, the session list read through the page shows
 * which meetings exist, and the count of captures shows whether the microphone is still held.
 * Navigation, tray and shortcut events are pushed in through the app's control channel, as no page
 * button is involved. Both tests check that nothing begins by accident: not from silence, a double
 * click, the shortcut while Cloud is chosen, or a reload.
 */
import { nav } from '@bridge/namespaces/nav'
import { hotkeyToggleRecording, tray } from '@bridge/namespaces/tray'
import { startTestCloud } from '@test/fixtures/cloud'
import { writeModelsSource } from '@test/fixtures/models-source'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import {
  expectCapturing,
  heardWords,
  openReaderTab,
  ownNotes,
  readNotes,
  startButton,
  startMeeting,
  stopButton,
  typeNote,
} from '../support/meeting-steps'
import { signUp } from '../support/own-browser'
import { expectAt } from '../support/page-steps'

const SLOW = { timeout: 90_000 }

const MARA = { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' }
const NOTE = 'Order the larch by Friday'

const meetingRows = (page: Page) => page.evaluate(() => desktopAPI.meetingSessions.list())

test('a newcomer who has downloaded nothing records a cloud meeting with notes and reads it; the tray stops the next', async () => {
  const sound = await startSoundServer()
  const { app, page } = await launchApp({ controlled: true, env: sound.env })
  await signUp(app, MARA)
  await page.getByRole('main').getByRole('button', { name: 'Record', exact: true }).click()
  // The typing below goes to whatever has the focus, so the field must have it first.
  await page.locator('input:focus').waitFor()
  await page.keyboard.type('Harbour bridge')
  await page.keyboard.press('Enter')
  // No room noise has been added yet, so the start ends in this warning and must leave no meeting
  // behind.
  await page.getByRole('alert').getByText('The microphone sends only silence').waitFor(SLOW)
  await expect.poll(() => meetingRows(page)).toEqual([])

  sound.microphone.addRoomNoise()
  await page.getByRole('button', { name: 'Add to collection' }).click()
  await page.keyboard.type('Bridges')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Not into Bridges' }).waitFor()
  await page.keyboard.press('Escape')
  // Two quick clicks may give one meeting at most; the one-element list expected below also fails
  // on a second row.
  await startButton(page).dblclick()
  await expectCapturing(page)
  await typeNote(page, NOTE)
  // The sentence is spoken while the meeting's page is left, so the words found after going
  // forward show that recording went on without it.
  await app.control.push(nav.onHistoryStep, 'back')
  await expectAt(page, '/')
  await sound.microphone.play(sentence('leader'))
  await app.control.push(nav.onHistoryStep, 'forward')
  await heardWords(page).first().waitFor(SLOW)
  expect(await meetingRows(page)).toMatchObject([{ title: 'Harbour bridge', processing_scope: 'cloud' }])

  // The save may ask about cloud AI at any moment.
  await page.addLocatorHandler(page.locator('[data-ai-consent]'), () => page.keyboard.press('Escape'))
  await stopButton(page).click()
  await readNotes(page, 'Harbour bridge', NOTE)
  await openReaderTab(page, 'transcript')
  await page.locator('[data-reader-paragraph]').first().waitFor(SLOW)
  await page.locator('[data-nav^="collection:"]').click()
  await page.getByRole('main').getByText('Harbour bridge').waitFor(SLOW)

  // The second meeting must begin empty, with neither the words nor the note of the first.
  await startMeeting(page, { engine: 'cloud' })
  await ownNotes(page).waitFor()
  expect([await heardWords(page).count(), await page.getByText(NOTE).count()]).toEqual([0, 0])
  await page.locator('[data-nav=home]').click()
  await expectAt(page, '/')
  // Pushed while the home page is open, so the stop cannot lean on the meeting's own page being
  // shown.
  await app.control.push(tray.onToggleRecording)
  await expect.poll(sound.countCaptures, SLOW).toBe(0)
  await expect.poll(() => meetingRows(page), SLOW).toMatchObject([{ status: 'completed' }, { status: 'completed' }])
})

test('a newcomer sets up this computer for a meeting with notes; then the shortcut alone starts one, and a reload never does', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  // The test keeps its own handle on the cloud, to provide the models for the set-up, to read
  // which requests arrived and later to make one fail.
  const cloud = await startTestCloud()
  writeModelsSource(cloud.modelsSource)
  const { app, page } = await launchApp({ controlled: true, env: sound.env, apiUrl: cloud.url })
  await signUp(app, MARA)
  // Several threads spin for minutes on a busy machine.
  await page.evaluate(async () => {
    await desktopAPI.settings.set('cpu_threads_auto', 'false')
    await desktopAPI.settings.set('cpu_threads_manual', '1')
  })
  // While the choice is Cloud, the shortcut only opens the start screen.
  await app.control.push(hotkeyToggleRecording)
  await page.getByRole('radio', { name: /^This computer/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Set up' }).click()
  // The name has to end in Ready and the radio has to be checked: the set-up is done and the
  // choice has moved to this computer.
  await page.getByRole('radio', { name: /^This computer.*Ready$/, checked: true }).waitFor(SLOW)
  // Neither the shortcut pushed above nor the finished set-up may have begun a meeting.
  expect(await meetingRows(page)).toEqual([])

  await startMeeting(page, { engine: 'local', title: 'Harbour bridge' })
  await typeNote(page, NOTE)
  await sound.microphone.play(sentence('leader'))
  await stopButton(page).click()
  await readNotes(page, 'Harbour bridge', NOTE)
  await openReaderTab(page, 'transcript')
  // Not the whole sentence: where a busy computer has cut it in two, this small model hears other words.
  await page
    .getByText(/conference|leader|arrives/)
    .first()
    .waitFor(SLOW)

  await page.locator('[data-nav=home]').click()
  await app.control.push(hotkeyToggleRecording)
  // Nobody clicks into the notes here; the shortcut alone has to put the caret there.
  await page.locator('textarea:focus').waitFor()
  await page.keyboard.type(NOTE)
  await expectCapturing(page)
  await stopButton(page).waitFor()
  // The note was typed before capturing was confirmed. An exact match shows that it was neither
  // lost nor doubled on the way into the running meeting.
  await expect.poll(() => ownNotes(page).innerText()).toBe(NOTE)
  await expectAt(page, '/record')
  // Before its first sound is stored, a meeting counts as one that never started.
  await expect.poll(async () => (await meetingRows(page))[0]?.recording_session_id).toBeTruthy()

  await page.reload()
  await startButton(page).waitFor()
  await page.getByText(/stopped when the window reloaded/).waitFor()
  await expect.poll(sound.countCaptures).toBe(0)
  // Two local meetings have been started, the titled one and the one from the shortcut. A third
  // row would mean that the reload had started another.
  expect((await meetingRows(page)).filter((row) => row.processing_scope === 'local')).toHaveLength(2)
  // Has to be checked before the cloud start below, which is meant to reach this very path.
  expect(cloud.requests.filter(({ path }) => path.endsWith('/streaming/session'))).toEqual([])

  // With the session request left hanging, the meeting is still starting when the note is typed
  // and the page reloads, so the text has to outlast a start that never finished.
  cloud.fail({ kind: 'hang', path: '/streaming/session' })
  await page.getByRole('radio', { name: /^Cloud/ }).click()
  await startButton(page).click()
  await typeNote(page, NOTE)
  await page.reload()
  await page.getByText('The notes you typed are kept for the next start.').waitFor()
})
