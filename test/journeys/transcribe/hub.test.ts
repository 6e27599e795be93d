/*
 * Runs transcription on this computer from the page, once for dropped files and once for links
 * served by a local media site. Both tests pass through failure and cancel before they reach a
 * transcript, so they also show that the page can go on after either. The last check opens the
 * transcript and looks for the first words of the known recording.
 */
import { copyFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { speech } from '@test/fixtures/engines'
import { installYtdlp } from '@test/fixtures/installed-ytdlp'
import { startMediaSite } from '@test/fixtures/media-site'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { dropFiles, expectAt, expectFocused, failOnPageErrors } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

const TRANSCRIBED = { timeout: 240_000 }
/**
 * The start of the known script, without punctuation. Joined with `\W+`, the words are found
 * whatever signs or line breaks the transcript puts between them.
 */
const FIRST_WORDS = speech.people.truth.segments[0]?.text.match(/\w+/g)?.slice(0, 4) ?? []

async function expectTranscript(page: Page, title: string | RegExp): Promise<void> {
  await page.getByRole('heading', { level: 1, name: title }).waitFor()
  await page
    .getByText(new RegExp(FIRST_WORDS.join('\\W+'), 'i'))
    .first()
    .waitFor()
}

test('a dropped file is started, cancelled, retried and read with the keyboard; a bad one says why', async () => {
  const folder = temporaryFolder()
  // The first gets a sound file's name but holds only text, so it is accepted and fails later.
  const [notes, interview] = [join(folder, 'notes.mp3'), join(folder, 'Interview.wav')]
  writeFileSync(notes, 'Buy milk')
  copyFileSync(speech.people.path, interview)
  const { page } = await launchReady({ models: { llm: null } })
  failOnPageErrors(page)
  const row = (name: string) =>
    page.getByRole('list', { name: 'Files' }).getByRole('listitem').filter({ hasText: name })

  await dropFiles(page, interview, notes)
  await expectAt(page, '/upload')
  await expectFocused(page).toBe('Transcribe 2 files')
  await page.keyboard.press('Enter')
  await row('Interview.wav')
    .getByRole('progressbar', { name: /Getting ready|Transcribing/ })
    .waitFor()
  // From here the keyboard does the work: one Tab reaches the button that cancels, and after Enter
  // the focus must be on Retry.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expectFocused(page).toBe('Retry')
  await row('notes.mp3').getByText('This file is not audio or video').waitFor(TRANSCRIBED)

  // This presses the Retry that got the focus above, so the other row's failure must not have
  // moved it.
  await page.keyboard.press('Enter')
  await page.getByText('1 file is transcribed').waitFor(TRANSCRIBED)
  await expectFocused(page).toBe('Open transcript')
  await page.keyboard.press('Enter')
  await expectTranscript(page, 'Interview')
  await page.getByRole('region', { name: 'Who spoke' }).waitFor()
})

test('a link becomes a transcript; one without media says so, and a download can be cancelled', async () => {
  const site = await startMediaSite('Why bridges hum')
  const { app, page } = await launchReady({ models: { llm: null, embedding: null } })
  failOnPageErrors(page)
  // Can only follow the launch, which supplies the data folder.
  installYtdlp(app.userDataDir)
  const main = page.getByRole('main')
  const leftovers = () => readdirSync(join(app.userDataDir, 'temporary'))
  async function transcribe(link: string) {
    await main.getByRole('textbox').fill(link)
    await page.keyboard.press('Enter')
  }

  await page.locator('[data-new-menu-trigger]').click()
  await page.getByRole('menuitem', { name: 'Paste a link' }).click()
  await main.getByRole('radio', { name: 'This computer' }).waitFor()

  await transcribe(site.article)
  await main.getByText('No video or sound was found at this link.').waitFor(TRANSCRIBED)

  // This download does not finish by itself, which leaves time for both the reload and the cancel.
  await transcribe(site.endless)
  await main.getByText(/Downloading from .*\d%/).waitFor(TRANSCRIBED)
  // The download runs outside the page, so its progress has to show again without another start.
  await page.reload()
  await main.getByText(/Downloading from .*\d%/).waitFor()
  await main.getByRole('button', { name: 'Cancel' }).click()
  // The partial file may go a moment after the click, hence the polling.
  await expect.poll(leftovers).toEqual([])

  await transcribe(site.talk)
  await main.getByRole('button', { name: 'Open transcript' }).click(TRANSCRIBED)
  // The anchors refuse a title with anything added before or after it.
  await expectTranscript(page, /^Why bridges hum$/)
  expect(leftovers()).toEqual([])
})
