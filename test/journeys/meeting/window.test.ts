/*
 * Takes meetings through their whole life in the main window and the notes panel: noted, left,
 * stopped, saved or enhanced, edited and discarded. The helpers prepare the sound, start a meeting
 * in the panel, paste a picture and walk through the exits, while the tests compare what the page
 * shows with the database, the recordings folder and the requests the cloud received. Room noise
 * is added before the app is launched, so that a start does not meet pure silence. In the discard
 * test the order matters most: ids are read while recording runs, and files are examined after the
 * app has quit.
 */
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { NotesRow } from '@bridge/namespaces/notes'
import { writeSetting } from '@main/database/settings'
import { selectAll } from '@main/database/statements'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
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
import { expectFocused } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

const NOTE = 'Order the larch by Friday'

/**
 * Stop opens a menu here, and the exit is found by its accessible name. Playwright matches such a
 * name as a part of the text unless told to be exact.
 */
async function chooseExit(page: Page, name: string): Promise<void> {
  await stopButton(page).click()
  await page.getByRole('menuitem', { name }).click()
}

/**
 * Discarding takes two steps, the menu and then a confirmation. The confirmation is matched
 * exactly, since a loose match would also accept the longer name used in the menu.
 */
async function discard(page: Page): Promise<void> {
  await chooseExit(page, 'Discard recording')
  await page.getByRole('button', { name: 'Discard', exact: true }).click()
}

/** From inside the page, because on a busy machine the test's own click may take longer than Undo is offered. */
function pressUndoWhenOffered(page: Page): Promise<unknown> {
  // Runs in the page again and again until it returns true. It clicks in the same run that finds
  // the button, and the true it then returns ends the polling, so Undo is pressed once.
  const press = () => {
    const undo = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Undo')
    undo?.click()
    return undo !== undefined
  }
  return page.waitForFunction(press, null, SLOW)
}

async function launchWithSound() {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  return { ...(await launchReady({ controlled: true, env: sound.env })), sound }
}

/** Starts a cloud meeting in the notes panel. */
async function startInPanel({ app, db, account }: Awaited<ReturnType<typeof launchWithSound>>): Promise<Page> {
  // Consent is stored beforehand, so the question about cloud AI need not be answered in the small
  // panel.
  grantAiConsent(db, account.id)
  await app.control.openNotesPanel()
  const panel = await app.findPage((url) => url.includes('#/meeting-notes'))
  await panel.getByRole('link', { name: 'Record a meeting' }).click()
  await startButton(panel).click()
  await expectCapturing(panel)
  // The caller gets the panel only once its address is at the notes again, so that typing does not
  // go into a page that is about to change.
  await panel.waitForURL(/#\/meeting-notes/, SLOW)
  return panel
}

/** Types them as a person does, and pastes a picture after them. */
async function takeNotes(page: Page): Promise<void> {
  // The last line break leaves the caret on an empty line, which is where the picture gets pasted.
  // The time in brackets is looked for later, in the stored notes and as a link.
  await typeNote(page, `${NOTE}\nAsk Robin, see [~0:01]\n`)
  await ownNotes(page).evaluate(async (editor) => {
    // The 40 pixel width is what the test measures later to tell that the picture itself came
    // back. If no image data can be made, the file is empty and that measurement fails.
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 40 })
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([blob ?? ''], 'board.png', { type: 'image/png' }))
    // The event has to bubble and be cancelable like a real paste, so that handlers further up
    // receive it and can replace the browser's own insertion.
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await ownNotes(page).locator('img').waitFor()
}

test('a meeting on this computer is noted, left, stopped and enhanced, and an edit of its AI notes outlasts a reload', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page, db, cloud } = await launchReady({ env: sound.env, models: { embedding: null } })
  // Set before the start, because the test later waits for live words in this local meeting.
  writeSetting(db, 'local_live_preview', 'on')
  await startMeeting(page, { engine: 'local', title: 'Zebra' })
  await takeNotes(page)
  await page.locator('[data-nav=home]').click()
  // Spoken while the home page is open; the words, the note and the picture all have to be there
  // on return.
  await sound.microphone.play(sentence('leader'))
  await page.goBack()
  await ownNotes(page).getByText(NOTE).waitFor()
  // An image that has not loaded has a natural width of 0, so 40 proves more than the presence of
  // the element.
  const widthOfPicture = () =>
    ownNotes(page)
      .locator('img')
      .evaluate((img: HTMLImageElement) => img.naturalWidth)
  await expect.poll(widthOfPicture).toBe(40)
  await heardWords(page).first().waitFor(SLOW)
  // Renamed while recording, so the finished notes must be found under the new title.
  await page.getByLabel('Meeting title').fill('Zebra review')

  await stopButton(page).click()
  await readNotes(page, 'Zebra review', NOTE)
  await expect.poll(sound.countCaptures).toBe(0)
  // A locator looks its element up at each use, so this one still works after the reload.
  const written = page.getByRole('textbox', { name: 'Enhanced notes' })
  await written.locator('.ai-generated-text').last().click(SLOW)
  // Read straight from the database, to compare the stored notes from before the edit with those
  // after it without relying on the page.
  const readStored = () => selectAll<NotesRow>(db, "SELECT * FROM meeting_notes WHERE meeting_session_id LIKE 'local%'")
  const [before] = readStored()
  await page.keyboard.type('Edited')
  // The page is left right after typing, so the edit has to be saved on the way out.
  await page.locator('[data-nav=home]').click()
  await page.goBack()
  // The reload waits until the path of the recording is stored, which happens some time after the
  // notes appear.
  await expect.poll(() => selectAll(db, 'SELECT * FROM local_audio_paths'), SLOW).toHaveLength(1)
  await page.reload()
  await openReaderTab(page, 'notes')
  await written.locator('p, li', { hasText: 'Edited' }).first().waitFor()
  await written.locator('img').waitFor()
  // Typed into the AI's text, the words must nevertheless not be marked as written by the AI.
  expect(await written.locator('.ai-generated-text', { hasText: 'Edited' }).count()).toBe(0)

  const [after] = readStored()
  // The edit may change the enhanced notes but not the person's own lines or their times. With no
  // row at all both sides would be undefined and equal; the next check rules that out by asking
  // for text in both columns.
  expect([after?.raw_content, after?.line_times_json]).toEqual([before?.raw_content, before?.line_times_json])
  expect([after?.raw_content, after?.enhanced_content]).toEqual(Array(2).fill(expect.stringContaining('see [~0:01]')))
  await written.locator('.timestamp-link').click()
  await page.locator('[data-reader-tab=transcript][aria-selected=true]').waitFor()
  // A meeting on this computer must neither open a streaming session nor have its notes finished
  // or enhanced in the cloud.
  expect(cloud.requests.filter(({ path }) => /\/meetings\/(fin|enh)|\/streaming\/session/.test(path))).toEqual([])
})

test('in the main window and in the panel the notes have a page, which the meeting keeps; its Stop can do without AI', async () => {
  const launched = await launchWithSound()
  const { page, cloud, sound } = launched
  const box = page.getByRole('textbox', { name: 'Ask about this meeting' })
  await startMeeting(page, { engine: 'cloud' })
  await page.getByRole('tab', { name: 'Ask' }).click()
  // The question is typed but not sent; it has to be there still after the notes have been opened
  // on the whole page.
  await box.fill('Who orders')
  await page.getByRole('tab', { name: 'Notes' }).click()
  await typeNote(page, `${NOTE}\nAsk Robin`)
  // Moves the caret from the second line to the end of the first, so the text typed later makes
  // "Order the larch by Friday, 40 m".
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('End')
  await page.getByRole('button', { name: /^Notes on the whole page/ }).click()
  await page.getByRole('button', { name: 'Back to the meeting' }).waitFor()
  // Nothing is clicked between the change of page and the typing, so both focus and caret must
  // have moved along.
  await expectFocused(page).toBe('My notes')
  await page.keyboard.type(', 40 m')
  await page.getByRole('tab', { name: 'Ask' }).click()
  expect(await box.inputValue()).toBe('Who orders')
  await sound.microphone.play(sentence('leader'))
  // Another tab is in front, so the words may exist without being visible; waiting for visibility
  // could run out.
  await heardWords(page)
    .first()
    .waitFor({ ...SLOW, state: 'attached' })

  await stopButton(page).click()
  await page.getByRole('menuitem', { name: 'Stop & Save' }).click()
  await page.getByRole('textbox', { name: 'Enhanced notes' }).getByText(`${NOTE}, 40 m`).waitFor(SLOW)
  await page.getByRole('button', { name: 'Write again' }).waitFor()
  // Stop & Save must give finished notes without a request to enhance them.
  expect(cloud.requests.filter(({ path }) => path.includes('/meetings/enhance'))).toEqual([])

  // The notes stay on their page, and are in nobody's way.
  await page.getByRole('button', { name: 'Open the transcript' }).click()
  await page.locator('[data-reader-tab=notes]').waitFor()
  await page.goBack()
  await page.getByRole('button', { name: 'Write again' }).waitFor()
  // Changing the hash navigates inside the loaded app, without a reload.
  await page.evaluate(() => location.assign('#/record'))
  await startButton(page).waitFor()

  // The notes panel has its meeting, too, after a look at the transcript, with what was changed in the notes there.
  const panel = await startInPanel(launched)
  await typeNote(panel, NOTE)
  await sound.microphone.play(sentence('leader'))
  await heardWords(panel).first().waitFor(SLOW)
  await chooseExit(panel, 'Stop & Enhance')
  const question = panel.getByRole('button', { name: 'Enhance anyway' })
  const notes = panel.getByRole('textbox', { name: 'Enhanced notes' })
  // Only a short recording has it, and a busy machine may have made a longer one.
  await question
    .or(panel.getByRole('button', { name: 'New meeting' }))
    .first()
    .waitFor(SLOW)
  // isVisible answers at once without waiting, so it is meaningful only after the wait above has
  // seen one of the two buttons.
  if (await question.isVisible()) await question.click()

  await notes.getByText(NOTE).waitFor(SLOW)
  await panel.getByRole('button', { name: 'Open the transcript' }).click()
  await openReaderTab(panel, 'notes')
  // Puts the caret into the note, so that End and the typing extend that line. The panel has to
  // show the longer line after going back.
  await notes.getByText(NOTE).click()
  await panel.keyboard.press('End')
  await panel.keyboard.type(', 40 m')
  await panel.goBack()
  await panel.getByRole('button', { name: 'New meeting' }).waitFor()
  await notes.getByText(`${NOTE}, 40 m`).waitFor()
})

test('a discard can be undone, and otherwise leaves nothing of that meeting alone, wherever the person goes meanwhile', async () => {
  const { app, page, sound, db, cloud, computer } = await launchWithSound()
  // Makes a finished recording that belongs to no meeting: the bystander that the discard must
  // leave alone.
  await page.evaluate(async () => {
    await desktopAPI.audio.startWriter('second', 16_000)
    await desktopAPI.audio.writeChunk(new Uint8Array(320_000).fill(1))
    await desktopAPI.audio.finalizeWriter()
  })
  await startMeeting(page, { engine: 'cloud' })
  await page.getByRole('button', { name: /^Notes on the whole page/ }).click()
  // The backups below are saved through pageModules, which has to be loaded into the page first.
  await loadPageModules(page)
  const { meetingSessionId = '', sessionId = '' } = await page.evaluate(() => desktopAPI.recording.getState())
  // Two backups share one session id but not their owner. The discard has to remove the person's
  // own and keep that of the other user.
  await page.evaluate(async (sessionId) => {
    await pageModules.saveLocalBackup(new Blob(['theirs']), sessionId, [], 'another-user')
    await pageModules.saveLocalBackup(new Blob(['mine']), sessionId, [])
  }, sessionId)
  const recordings = join(app.userDataDir, 'recordings')
  const wavSize = () => statSync(join(recordings, `active-${sessionId}.wav`)).size
  await typeNote(page, NOTE)
  await sound.microphone.play(sentence('leader'))
  await heardWords(page).first().waitFor(SLOW)

  // The wait for Undo is under way before the discard begins, so the offer cannot come and go
  // unseen.
  await Promise.all([pressUndoWhenOffered(page), discard(page)])
  await ownNotes(page).getByText(NOTE).waitFor()
  // The right side is worked out once, when the poll is set up: at 100 000 bytes the file has to
  // pass 132 000. This shows that sound is being written again and not merely that the file
  // survived.
  await expect.poll(wavSize).toBeGreaterThan(wavSize() + 32_000)

  // This time nobody presses Undo, and the page is left at once; the discard has to finish all the
  // same.
  await discard(page)
  await page.evaluate(() => location.assign('#/home'))
  await expect.poll(sound.countCaptures).toBe(0)
  await expect.poll(() => cloud.requests.some(({ path }) => path.endsWith(`/${sessionId}/discard`))).toBe(true)
  // Quitting first means that the app can no longer write or remove files while they are being
  // listed.
  await app.quit()

  const files = readdirSync(app.userDataDir, { recursive: true, encoding: 'utf8' })
  expect(files.filter((name) => name.includes(sessionId) || name.includes(meetingSessionId))).toEqual([])
  expect(existsSync(join(recordings, 'completed-second.wav'))).toBe(true)
  for (const table of ['meeting_sessions', 'meeting_notes', 'meeting_save_queue']) {
    expect(selectAll(db, `SELECT * FROM ${table}`)).toEqual([])
  }
  // Starting again on the same computer shows what the app itself still finds: one recording to
  // recover, and the other user's backup.
  const { page: next } = await launchApp(computer)
  await next.getByRole('button', { name: '1 to recover' }).waitFor()
  expect(await next.evaluate(() => desktopAPI.audio.scanOrphans())).toMatchObject([{ sessionId: 'second' }])
  await loadPageModules(next)
  expect(await next.evaluate(() => pageModules.loadPendingUploads())).toMatchObject([{ userId: 'another-user' }])
})
