/** A recording of this computer is transcribed again by the cloud, past a kill of the application. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { sliceWav } from '@node/speech/wav-file'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'

const MISHEARD = 'Something else entirely.'
const DURATION = 18
const SLOWLY = { timeout: 90_000 }

const misheard = (page: Page) => page.locator('[data-reader-text-line]', { hasText: MISHEARD })

async function openTranscript(page: Page) {
  await page.locator('[data-nav=all]').click()
  await page.getByRole('link', { name: 'Budget' }).click()
  await page.getByRole('tab', { name: 'Transcript' }).click()
}

async function choose(page: Page, id: string) {
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator('[data-menu-item=transcript]').click()
  await page.locator(`[data-menu-item=${id}]`).click()
}

test('the cloud hears a recording again that was kept here, and the earlier words come back as they were', async () => {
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
  const before = readFileSync(jsonPath, 'utf8')
  await openTranscript(page)
  await misheard(page).waitFor()
  await choose(page, 'cloud-improve')
  await page.getByText('The recording goes to your account with its sound').waitFor()
  await page.getByRole('button', { name: 'Start' }).click()
  await page.getByRole('button', { name: 'Allow', exact: true }).click()

  await expect.poll(() => existsSync(jsonPath.replace('.json', '.cloud-improve')), SLOWLY).toBe(true)
  await app.kill()
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
  const restarted = await launchApp(computer)
  await openTranscript(restarted.page)
  await expect.poll(() => readFileSync(jsonPath, 'utf8').includes(MISHEARD), SLOWLY).toBe(false)
  await misheard(restarted.page).waitFor({ state: 'detached', ...SLOWLY })
  expect(cloud.requestsTo('/retranscribe-full').filter(({ method }) => method === 'POST')).toHaveLength(1)

  await choose(restarted.page, 'cloud-improve-undo')
  await misheard(restarted.page).waitFor()
  expect(readFileSync(jsonPath, 'utf8')).toBe(before)
}, 240_000)
