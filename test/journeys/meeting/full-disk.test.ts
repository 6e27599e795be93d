/*
 * Takes one local meeting through a save that fails for want of room. The first sentence is played
 * while writing is still possible. Then the main process is held to files of one byte while a
 * second sentence is played and the meeting is stopped. Once the failure is shown and the quit is
 * called off, the limit is lifted and the save is tried again. The words of the second sentence in
 * the transcript show that sound the disk refused was not lost meanwhile.
 */
import { execFileSync } from 'node:child_process'
import { writeSetting } from '@main/database/settings'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import { expect, test } from 'vitest'
import { heardWords, openReaderTab, startMeeting, stopButton } from '../support/meeting-steps'
import { answerDialog } from '../support/message-box'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

test('what a full disk refused is asked about on quitting, and saved once there is room', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { app, page, db } = await launchReady({ env: sound.env, models: { llm: null, embedding: null } })
  writeSetting(db, 'local_live_preview', 'on')
  // So fast a computer hears the whole recording again: from the middle of a word on, this small model hears nonsense.
  writeSetting(db, 'final_transcript_pass_speed', '{"cpu:whisper-small":50}')
  /** The main process may write no file beyond that size, which to it is a full disk. */
  const limitFiles = (bytes: number | 'unlimited') =>
    execFileSync('prlimit', [`--pid=${app.process.pid}`, `--fsize=${bytes}:`])
  await startMeeting(page, { engine: 'local', title: 'Zebra' })
  await sound.microphone.play(sentence('leader'))
  await heardWords(page).first().waitFor(SLOW)
  // Nothing follows the colon in the prlimit argument, so the soft limit changes and the hard one
  // stays. That lets the later call raise the limit again.
  limitFiles(1)
  await sound.microphone.play(sentence('folder'))
  await stopButton(page).click()
  await page.getByText('The meeting was not saved').waitFor(SLOW)
  await page
    .getByText(/^The disk is full.*Keep Quorvel open/)
    .first()
    .waitFor()
  // Counted once without waiting, which is sound because the message about the full disk is
  // already on the page.
  expect(await page.getByText(/safe on this computer|are kept on this computer/).count()).toBe(0)

  await page.evaluate(() => desktopAPI.app.quit())
  await answerDialog(app, 'Quit and lose part of it?', 'Cancel')
  expect(app.isRunning).toBe(true)
  limitFiles('unlimited')
  await page.getByRole('button', { name: 'Try again' }).click()
  await openReaderTab(page, 'transcript')
  await page
    .getByRole('tabpanel')
    .getByText(/which folder/i)
    .first()
    .waitFor(SLOW)
})
