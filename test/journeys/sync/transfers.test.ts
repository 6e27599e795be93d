/*
 * Drives uploads by hand and watches them in the activity panel. One recording is sent at once, a
 * second is stopped while it waits for its summary, and five more go up in a run that is paused,
 * killed, resumed and cancelled. Requests to `RECOVER` are made to hang at chosen points, so that
 * the test can act while exactly one upload is under way. The panel's counts are compared with the
 * requests received and with the recordings the cloud lists.
 */
import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { updateRows } from '@main/database/rows'
import type { Db } from '@main/database/statements'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'

const SLOWLY = { timeout: 60_000 }
const RECOVER = '/recover-offline'

/** Signed in on a computer that keeps these recordings. `db` is the test's own connection to its database. */
async function launchWith(names: string[]) {
  // Assigned inside `prepare`, which has run by the time `launchSignedIn` resolves, so the
  // returned `db` is set.
  let db!: Db
  const launched = await launchSignedIn({
    prepare({ account, userDataDir }) {
      db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      onTestFinished(() => void db.close())
      for (const title of names) {
        // 'local' keeps the recordings here until the test sends them.
        const row = { sync_scope: 'local', source_filename: `${title}.wav` } as const
        const { audioPath } = addLocalRecording(db, userDataDir, account.id, { clientStagingId: title, title }, row)
        // Random bytes give each recording content of its own, so no two could be taken for the
        // same file.
        writeFileSync(audioPath, randomBytes(1000))
      }
    },
  })
  return { ...launched, db }
}

/**
 * Matches the start of the attribute, so `transfer:Harbour` is found even if more follows it.
 */
const activity = (page: Page, id: string) => page.locator(`[data-activity^="${id}"] > div`)
const press = (page: Page, id: string, name: string) =>
  activity(page, id).getByRole('button', { name, exact: true }).click()

/**
 * Sorted lines such as "Anna: text" make the expected lists independent of the cloud's order.
 */
async function listCloud(cloud: TestCloud, account: TestAccount) {
  const { transcripts } = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body
  return transcripts.map(({ fileName, syncScope }) => `${fileName}: ${syncScope}`).sort()
}

test('recordings go to the cloud now, alone or in a run that outlasts a kill, and can be stopped before anything is sent', async () => {
  const names = ['Anna', 'Ben', 'Clara', 'David', 'Emma']
  const { app, page, cloud, account, computer, db } = await launchWith(['Harbour', 'Diary', ...names])
  await page.locator('[data-activity-summary]').click()
  // Resolves with the outcome of the sync. Title and staging id are the same here, so one name
  // serves for both.
  const syncNow = (id: string) =>
    page.evaluate((id) => desktopAPI.offline.queue.syncToCloudNow(id as never, id, 'audio'), id)
  // The returned function lets the hanging request be answered. With `times: 1` later uploads are
  // not held by this fault.
  const answer = cloud.fail({ kind: 'hang', afterWork: true, path: RECOVER, times: 1 })
  // Not awaited, because it cannot settle before `answer` is called below.
  const sent = syncNow('Harbour')
  await activity(page, 'transfer:Harbour').getByText('Finishing').waitFor()
  // This stands there for some seconds only.
  const success = activity(page, 'transfer:Harbour').getByText('Synced to the cloud').waitFor()
  answer()
  const [reply] = await Promise.all([sent, success])
  expect(reply).toMatchObject({ ok: true, mediaPending: false })

  // As long as its summary is made.
  updateRows(db, 'offline_pending_sync', { state: 'enriching' }, "client_staging_id = 'Diary'")
  const stopped = syncNow('Diary')
  // The row is marked as enriching, so the sync waits at this point and has sent nothing when it
  // is stopped.
  await activity(page, 'transfer:Diary').getByText('Waiting for the summary').waitFor()
  await press(page, 'transfer:Diary', 'Stop')
  expect(await stopped).toMatchObject({ code: 'STOPPED' })
  await activity(page, 'transfer:Diary').waitFor({ state: 'detached' })
  // The diary is missing, which shows that stopping came before anything reached the cloud.
  expect(await listCloud(cloud, account)).toEqual(['Harbour: audio'])

  // Many go up in a run that can be paused, and that a kill does not end.
  cloud.fail({ kind: 'hang', afterWork: true, path: RECOVER })
  const items = names.map((id) => ({ clientStagingId: id as never }))
  await page.evaluate((items) => desktopAPI.offline.queue.bulkSyncEnqueue({ items, level: 'text' }), items)
  await activity(page, 'bulk-sync').getByText('0 of 5').waitFor()
  // One request was Harbour's, the second is the first of the run, Anna's, and it hangs. The run
  // is paused with that upload under way.
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(2)
  await press(page, 'bulk-sync', 'Pause')
  await activity(page, 'bulk-sync').getByText('Paused').waitFor()
  await app.kill()
  cloud.clearFaults()

  const { page: restarted } = await launchApp(computer)
  await restarted.locator('[data-activity-summary]').click()
  // Anna's upload had been carried out before the kill, and the restarted run counts it without
  // being resumed.
  await activity(restarted, 'bulk-sync').getByText('1 of 5').waitFor(SLOWLY)
  expect(await listCloud(cloud, account)).toEqual(['Anna: text', 'Harbour: audio'])
  // Counted afresh, because the restart may have sent Anna's request again.
  const { length: sentBefore } = cloud.requestsTo(RECOVER)
  // With `skip: 1` Ben's upload is answered and Clara's hangs, which is why two more requests are
  // awaited below.
  const next = cloud.fail({ kind: 'hang', afterWork: true, path: RECOVER, skip: 1 })
  await press(restarted, 'bulk-sync', 'Resume')
  await activity(restarted, 'bulk-sync').getByText('2 of 5').waitFor()
  await expect.poll(() => cloud.requestsTo(RECOVER)).toHaveLength(sentBefore + 2)
  // Cancelled while Clara's upload is under way. Of five, Anna and Ben are done and Clara is on
  // her way, so 5 - 3 = 2 stay here.
  await press(restarted, 'bulk-sync', 'Cancel')
  await activity(restarted, 'bulk-sync').getByText('2 stay on this computer').waitFor()
  // Clara's upload is now answered. Cancelling does not take back what was already sent, so the
  // count still rises to 3.
  next()
  await activity(restarted, 'bulk-sync').getByText('3 of 5').waitFor()
  await press(restarted, 'bulk-sync', 'Dismiss')
  await activity(restarted, 'bulk-sync').waitFor({ state: 'detached' })
  // David and Emma are missing, in line with the two that the panel said would stay.
  expect(await listCloud(cloud, account)).toEqual(['Anna: text', 'Ben: text', 'Clara: text', 'Harbour: audio'])
})
