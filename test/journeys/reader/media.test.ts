/** A recording leaves the application as files, loses its ends, and is read in another language, from its own page. */
import { execFileSync } from 'node:child_process'
import { copyFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { FinalizedMeeting } from '@shared/cloud/meetings'
import { toMilliseconds } from '@shared/time/durations'
import { speech, writeLanguageModel } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { RunningApp } from '../support/running-app'
import { launchReady } from '../support/transcription-steps'

/**
 * Takes one talk through cutting, saving and translating in the running application, first as a
 * recording kept on this computer, then as a meeting posted to the cloud. Both are seeded in
 * prepare with the same sound and the same lines, so that the known times decide which text a cut
 * must remove. What happened is read from the transcript panel, from the audio element, and from
 * the saved files, which ffprobe measures. The steps depend on their order: the local cut is
 * undone before the translation starts, and the cloud recording is opened while its first line is
 * still there.
 */
const { duration, segments } = speech.meeting.truth
/**
 * Ten lines with the indexes 0 to 9. The first reads "Satz 0.", which is the text the test later
 * waits for in the transcript.
 */
const GERMAN = Array.from({ length: 10 }, (_, index) => ({ index, speaker: 'A', translated_text: `Satz ${index}.` }))

async function choose(page: Page, submenu: string, id: string) {
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator(`[data-menu-item=${submenu}]`).click()
  await page.locator(`[data-menu-item=${id}]`).click()
}

async function confirmPlace(app: RunningApp) {
  // The picker is a page of its own, so it is looked up through the application by its address and
  // not within the main page.
  const picker = await app.findPage((url) => url.includes('picker'))
  const click = picker.getByRole('button', { name: 'Save', exact: true }).click()
  // The picker closes because of the click, which can make the pending click reject, so that error
  // is swallowed and the close event is the proof. Both are started without an await between them,
  // so the listener is in place before the event can be delivered.
  await Promise.all([picker.waitForEvent('close'), click.catch(() => {})])
}

function lengthOf(file: string): number {
  // With these options ffprobe prints the bare length in seconds. Number turns the returned buffer
  // into text and ignores the line break at its end; a failing ffprobe throws here.
  return Number(execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file]))
}

async function trim(page: Page, from: string, to: string) {
  await choose(page, 'media', 'trim')
  // Labels match by part of their text unless exact is set, and "To" is short enough to occur in
  // others.
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('From', { exact: true }).fill(from)
  await dialog.getByLabel('To', { exact: true }).fill(to)
  await dialog.getByRole('button', { name: 'Trim', exact: true }).click()
  // Waiting until the dialog is gone keeps the next step from clicking into it.
  await dialog.waitFor({ state: 'detached' })
}

test('a recording is cut, saved and translated where it lies: on this computer, and in the cloud', async () => {
  const model = writeLanguageModel(JSON.stringify({ translations: GERMAN }), join(temporaryFolder(), 'german.gguf'))
  const { app, page } = await launchReady({
    models: { llm: model },
    async prepare({ userDataDir, account, cloud }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const talk = { clientStagingId: 'talk', title: 'Budget', language: 'en', durationSeconds: duration, segments }
      // The arguments are evaluated first, so the recording is added before its sound is copied to
      // the path that comes back.
      copyFileSync(
        speech.meeting.path,
        addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' }).audioPath,
      )
      db.close()
      // The lines are timed in seconds in the fixture and in milliseconds here. Their shared
      // speaker "0:A" gets its name through speakerMap.
      const meeting: FinalizedMeeting = {
        meetingSessionId: 'ms-1',
        title: 'Telephone',
        attendees: [],
        notes: '',
        segments: segments.map(({ start, end, text }) => ({
          start: toMilliseconds(start),
          end: toMilliseconds(end),
          text,
          speaker: '0:A',
        })),
        speakerMap: { '0:A': 'Anna' },
        sources: {},
        templateId: null,
        projectId: null,
      }
      const form = new FormData()
      form.append('meeting', JSON.stringify(meeting))
      form.append('audio', new Blob([readFileSync(speech.meeting.path)], { type: 'audio/wav' }), 'a.wav')
      // No content type is set, because fetch writes it for a form itself, together with the
      // boundary between the parts.
      const headers = { Authorization: `Bearer ${cloud.signIn(account).access_token}` }
      const path = '/api/v1/protected/meetings/finalizeMeetingNotes'
      await fetch(cloud.url + path, { method: 'POST', headers, body: form })
    },
  })
  const home = join(app.userDataDir, '..')
  const words = page.getByRole('tabpanel', { name: 'Transcript' })
  // The first line lies outside 0:10 to 0:30 at the front and the last one at the back, so either
  // can show that the cut took place.
  const [first = '', last = ''] = [segments[0]?.text, segments.at(-1)?.text]
  // Waits for the beginning of the first line, so it works for a recording whose start has not
  // been cut away.
  const open = async (name: string) => {
    await page.locator('[data-nav=all]').click()
    await page.locator('[data-recording-list]').getByRole('link', { name }).click()
    await page.getByRole('tab', { name: 'Transcript' }).click()
    await words.getByText(first.slice(0, 20)).first().waitFor()
  }

  await open('Budget')
  // Three clicks select the text under the pointer, and the clip is made from that selection.
  await words.getByText(first.slice(0, 20)).first().click({ clickCount: 3 })
  await page.getByRole('button', { name: 'Save as a clip' }).click()
  // The range is typed over, so the length does not depend on the selected line: 0:00 to 0:04.5
  // gives 4.5 seconds, while the file name carries "0-04".
  await page.getByLabel('From', { exact: true }).fill('0:00')
  await page.getByLabel('To', { exact: true }).fill('0:04.5')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await confirmPlace(app)
  await page.getByText('Clip saved').waitFor()
  // One ffmpeg adds a frame of sound.
  expect(Math.abs(lengthOf(join(home, 'Budget 0-00 to 0-04.m4a')) - 4.5)).toBeLessThan(0.2)

  await trim(page, '0:10', '0:30')
  await words.getByText(first.slice(0, 20)).first().waitFor({ state: 'detached' })
  // The player may take a moment to load the shorter sound of 30 - 10 = 20 seconds. Without an
  // audio element the difference is NaN, which fails the comparison, and the poll goes on.
  await expect
    .poll(() => page.evaluate(() => document.querySelector('audio')?.duration))
    .toSatisfy((length) => Math.abs(length - 20) < 0.2)
  await choose(page, 'media', 'trim-undo')
  await words.getByText(first.slice(0, 20)).first().waitFor()

  await choose(page, 'transcript', 'translate-here')
  await page.getByRole('radio', { name: 'Translate into German' }).click()
  await page.getByRole('button', { name: 'Queue 1 action' }).click()
  await words.getByText('Satz 0.').first().waitFor({ timeout: 60_000 })
  await page.getByRole('tab', { name: 'English' }).click()

  await open('Telephone')
  await trim(page, '0:10', '0:30')
  await words.getByText(last.slice(-20)).waitFor({ state: 'detached' })
  // Here the player stands at 10 seconds, the start of the part that was kept, whereas the local
  // recording was checked by its shortened duration.
  await expect.poll(() => page.evaluate(() => document.querySelector('audio')?.currentTime)).toBe(10)
  await choose(page, 'media', 'save-audio')
  await confirmPlace(app)
  await page.getByText('Saved', { exact: true }).waitFor()
  // The saved file holds just the kept part. With 0 digits, toBeCloseTo accepts less than half a
  // second of difference from 20.
  expect(lengthOf(join(home, 'Telephone.m4a'))).toBeCloseTo(20, 0)
})
