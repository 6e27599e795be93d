/** A recording of this computer is transcribed again by the cloud, past a kill of the application while the sound goes up. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { sliceWav } from '@node/speech/wav-file'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { speech, testModels } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { startLiveSession } from '../support/live-steps'
import { failOnPageErrors } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

/**
 * Put in place of what the sound really says, so its presence or absence tells the earlier
 * transcript from the cloud's.
 */
const MISHEARD = 'Something else entirely.'
/**
 * In seconds. Both the one segment and the cut sound last this long, so words and audio cover the
 * same span, 0 to 18.
 */
const DURATION = 18
const SLOWLY = { timeout: 90_000 }

const misheard = (page: Page) => page.locator('[data-reader-text-line]', { hasText: MISHEARD })

/**
 * Goes by the list of recordings, so it works the same in the first run and after the restart. The
 * link's name is the title that the first test stores.
 */
async function openTranscript(page: Page) {
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).click()
  await page.getByRole('tab', { name: 'Transcript' }).click()
}

async function choose(page: Page, id: string) {
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator('[data-menu-item=transcript]').click()
  await page.locator(`[data-menu-item=${id}]`).click()
}

test('the cloud hears a recording again that was kept here, and the earlier words come back as they were', async () => {
  // Set in `prepare`, then read straight from the disk, past whatever the page shows.
  let jsonPath = ''
  const { app, page, cloud, computer } = await launchSignedIn({
    async prepare({ userDataDir, account }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const segments = [{ start: 0, end: DURATION, speaker: 'Speaker A', text: MISHEARD }]
      const talk = { clientStagingId: 'talk', title: 'Budget', durationSeconds: DURATION, segments }
      const paths = addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' })
      jsonPath = paths.jsonPath
      await sliceWav(speech.people.path, 0, DURATION, paths.audioPath)
      db.close()
    },
  })
  failOnPageErrors(page)
  // The whole text of the file, since both the interrupted attempt and the undo are held to an
  // exact match.
  const before = readFileSync(jsonPath, 'utf8')
  await openTranscript(page)
  await misheard(page).waitFor()
  await choose(page, 'cloud-improve')
  await page.getByText('The recording goes to your account with its sound').waitFor()
  // Has to be in place before Start, so that the kill falls while the end of the upload is still
  // unanswered.
  cloud.fail({ kind: 'hang', path: '/upload/complete' })
  await page.getByRole('button', { name: 'Start' }).click()
  await page.getByRole('button', { name: 'Allow', exact: true }).click()

  // The request proves that the upload has got this far; killing earlier would test a different
  // interruption.
  await expect.poll(() => cloud.requestsTo('/upload/complete'), SLOWLY).toHaveLength(1)
  await app.kill()
  cloud.clearFaults()
  // An unfinished attempt must leave the stored transcript untouched.
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
  // The same computer, so the same data folder. Nobody presses Start again: the application has to
  // carry on by itself. The fault is cleared first, or the completion would hang once more.
  const restarted = await launchApp(computer)
  await openTranscript(restarted.page)
  // First the file changes, then the open page must drop the old line without being reloaded.
  await expect.poll(() => readFileSync(jsonPath, 'utf8').includes(MISHEARD), SLOWLY).toBe(false)
  await misheard(restarted.page).waitFor({ state: 'detached', ...SLOWLY })
  // Counted over both runs: resuming must not order a second transcription.
  expect(cloud.requestsTo('/retranscribe-full').filter(({ method }) => method === 'POST')).toHaveLength(1)

  await choose(restarted.page, 'cloud-improve-undo')
  await misheard(restarted.page).waitFor()
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
})

test('a meeting of this computer is checked in the cloud once its steps here have ended', async () => {
  const models = { speech: testModels.whisperNotes }
  const { page, db, cloud, account } = await launchReady({
    models,
    prepare: ({ cloud }) => writeModelsSource(cloud.modelsSource, { transcription: models.speech }),
  })
  // Consent and setting are written before the meeting starts, so both already hold when it ends.
  grantAiConsent(db, account.id)
  writeSetting(db, 'local_cloud_check_after_meeting', 'true')
  const session = await startLiveSession(page, speech.meeting)
  await session.playUntil(Infinity, { isSteppedAside: true })
  await session.stop()
  // One false segment spans the whole meeting, so the real sentence expected at the end can't come
  // from what was saved here.
  const heard = { start: 0, end: speech.meeting.truth.duration, text: MISHEARD }
  expect(await session.save([heard])).toMatchObject({ ok: true })

  await page.evaluate(() => {
    location.hash = '#/transcript/local/live-1'
  })
  await page.getByText('Cloud check').waitFor()
  await page.getByText('The new transcript is here').waitFor(SLOWLY)
  const { transcripts } = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body
  // An array must match in length too, so this also proves that the meeting reached the account
  // exactly once, and the next line can rely on the first entry.
  expect(transcripts).toMatchObject([{ syncScope: 'audio' }])
  const { transcript } = (await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${transcripts[0]?.id}`)).body
  expect(transcript).toMatchObject({
    fullText: expect.stringContaining('The next topic is the budget'),
    versions: { showing: 'latest' },
  })
})
