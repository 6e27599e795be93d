/*
 * Checks when a summary may be written by the cloud and what is stored of it. The first test uses
 * the application's own service, which refuses until a model is installed; the second uses the
 * cloud of the tests, where consent and the scope of the recording decide. Both open their own
 * connection to the database of the running application, add recordings there, start the work
 * through the page and read the result back from the tables.
 */
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { asStagingId } from '@shared/ids'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { signUp } from '../support/own-browser'
import { userDataDirOf } from '../support/running-app'

const MODEL = 'qwen3.5-2b-ud-q2-k-xl'
const ID = asStagingId('interview')
const KEPT_HERE = asStagingId('diary')

/**
 * Opens the file that the running application uses too, so that a test can write settings and see
 * what was stored. The connection is closed when the test ends, also after a failure.
 */
function openDatabase(home: string) {
  const db = openAndMigrate(join(userDataDirOf(home), DATABASE_FILE_NAME))
  onTestFinished(() => void db.close())
  return db
}

/**
 * The listener is set before the job is started, so a quick end is not missed. It takes the first
 * completion, whichever recording that belongs to, so run one summary at a time.
 */
function summarise(page: Page, id = ID) {
  return page.evaluate(async (id) => {
    const completion = new Promise((resolve) => desktopAPI.offline.hub.onAutoEnhanceComplete(resolve))
    await desktopAPI.offline.hub.rerunAutoEnrich(id)
    return completion
  }, id)
}

const askCloud = (page: Page) => page.evaluate((id) => desktopAPI.offline.hub.writeSummaryWithCloud(id), ID)

test("the application's own service refuses until a model is installed, and then writes with it", async () => {
  const home = temporaryFolder()
  writeModelsSource(join(home, 'models-source'))
  const { app, page } = await launchApp({ home })
  await signUp(app, { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' })
  // The recording added below has to belong to the account that has just signed up, and the page
  // carries its id in this attribute.
  const userId = (await page.locator('[data-user-menu]').getAttribute('data-user-menu')) ?? ''
  const db = openDatabase(home)
  const recording = { clientStagingId: ID, segments: meetingSegments(5) }
  addLocalRecording(db, userDataDirOf(home), userId, recording, { sync_scope: 'local' })

  await page.evaluate((id) => location.assign(`#/transcripts/local:${id}`), ID)
  await page.getByRole('tab', { name: 'Summary' }).click()
  await page.getByRole('button', { name: 'Write it with cloud AI instead' }).click()
  await page.getByRole('button', { name: 'Allow', exact: true }).click()
  await page.getByText('has no language model. Download one in Settings, Local Mode.').waitFor()
  expect(getLocalEnrichment(db, ID)).toBeNull()

  await page.evaluate(async (modelId) => {
    await desktopAPI.offline.models.refreshManifest()
    await desktopAPI.offline.models.startDownload({ modelId })
  }, MODEL)
  // The recording has the scope 'local', yet this request is explicit and was allowed above, so it
  // is carried out. The automatic run in the next test skips such a recording.
  expect(await askCloud(page)).toEqual({ ok: true, outcome: 'persisted' })
  // The row names 'cloud' as its model, not the id of the model that was downloaded.
  expect(getLocalEnrichment(db, ID)).toMatchObject({ modelId: 'cloud', topicLabels: ['Contract', 'Budget', 'Website'] })

  // With typed notes, the model on this computer writes them up.
  writeSetting(db, 'cpu_threads_auto', 'false')
  writeSetting(db, 'cpu_threads_manual', '1')
  // Notes are keyed with the prefix `local-staging:`, while the enrichment is found by the bare
  // id.
  saveMeetingNotes(db, `local-staging:${ID}`, { rawContent: '- Budget' })
  expect(await summarise(page)).toMatchObject({ ok: true })
  expect(getMeetingNotes(db, `local-staging:${ID}`)).toMatchObject({
    raw_content: '- Budget',
    enhanced_content: expect.stringContaining('Budget'),
  })
})

test('the automatic summary goes to the cloud only with consent, and never for a recording that is kept here', async () => {
  const { page, cloud, account, computer } = await launchSignedIn()
  // So that the recording waits here while it is summarised.
  cloud.fail({ kind: 'status', status: 401, path: '/recover-offline' })
  const summaryRequests = () => JSON.stringify(cloud.requestsTo('/meetings/'))
  const db = openDatabase(computer.home)
  const userDataDir = userDataDirOf(computer.home)
  writeSetting(db, 'offline_default_ai_model', 'cloud-default')
  writeSetting(db, 'local_recordings_ai', 'cloud')
  addLocalRecording(db, userDataDir, account.id, { clientStagingId: ID })
  addLocalRecording(db, userDataDir, account.id, { clientStagingId: KEPT_HERE }, { sync_scope: 'local' })

  // Without consent the automatic run ends with the same error as for a recording kept here, while
  // the explicit request gets a code of its own.
  expect(await summarise(page)).toMatchObject({ error: 'cloud_skipped_private' })
  expect(await askCloud(page)).toMatchObject({ code: 'NOT_ALLOWED' })
  grantAiConsent(db, account.id)
  // Consent exists by now, so the scope 'local' is what holds this one back.
  expect(await summarise(page, KEPT_HERE)).toMatchObject({ error: 'cloud_skipped_private' })
  expect(summaryRequests()).not.toContain('Hello there')

  expect(await summarise(page)).toMatchObject({ ok: true })
  // The same search now finds the words, which shows that the check above looked in the right
  // place.
  expect(summaryRequests()).toContain('Hello there')
  expect(getLocalEnrichment(db, ID)?.modelId).toBe('cloud')
})
