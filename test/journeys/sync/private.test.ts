/** What is private stays private, also while it is on its way and when somebody else signs in. */
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { updateRows } from '@main/database/rows'
import type { Db } from '@main/database/statements'
import { enqueueCloudSyncForCompletedAutoEnrich } from '@main/sync/outbound/cloud-copy'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { asStagingId, asUserId } from '@shared/ids'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { expect, onTestFinished, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchSignedIn } from '../support/launch-app'

/**
 * The limit for polls that wait on a sync, which runs on its own schedule and not at the test's
 * call.
 */
const SLOWLY = { timeout: 60_000 }
/**
 * Fixed ids, so that the request log can be searched for them later.
 */
const DIARY = asStagingId('diary-1')
const TALK = asStagingId('talk-1')

test('recordings made private in the middle of their sync stay private, whoever signs in next', async () => {
  let db!: Db
  let launchId = ''
  const { page, cloud, account } = await launchSignedIn({
    // The rows and the fault are in place before `launchSignedIn` resolves, and `db` and
    // `launchId` are set here for the rest of the test.
    prepare({ cloud, account, userDataDir }) {
      db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      onTestFinished(() => void db.close())
      const segments = [{ start: 0, end: 2, text: 'Nobody may read this.' }]
      const diary = { clientStagingId: DIARY, title: 'Diary', segments }
      // The diary begins as 'local', so it is not due for the cloud until its row is changed
      // below.
      addLocalRecording(db, userDataDir, account.id, diary, { sync_scope: 'local' })
      // The talk may go up from the start, and its upload is the one that runs into the hang.
      addLocalRecording(db, userDataDir, account.id, { clientStagingId: TALK, title: 'Talk' }, { sync_scope: 'audio' })
      launchId = seedTranscripts(cloud, account, [{ name: 'Launch', syncScope: 'text' }])[0]?.id ?? ''
      // The cloud does the work but does not answer, so the application is left in the middle of a
      // sync.
      cloud.fail({ path: '/recover-offline', kind: 'hang', afterWork: true })
    },
  })
  const other = await cloud.createAccount({ name: 'Jonas Weber' })
  const setLevel = (resourceId: string, toScope: 'local' | 'audio') =>
    page.evaluate((flip) => desktopAPI.syncScope.flip(flip), {
      ...({ resourceType: 'transcript', resourceId, fromScope: 'text', toScope } as const),
    })

  // Its summary was just written, and the work on it goes on.
  const bound = { state: 'enriching', sync_scope: 'text', cloud_sync_opted_out: 0 }
  // Puts the diary into the state of a recording on its way to the cloud: level 'text', not opted
  // out, still being enriched.
  updateRows(db, 'offline_pending_sync', bound, 'client_staging_id = ?', DIARY)
  enqueueCloudSyncForCompletedAutoEnrich(db, { userId: asUserId(account.id), clientStagingId: DIARY })
  // One upload is now hanging. Making recordings private from here on happens during a sync and
  // not before it.
  await expect.poll(() => cloud.requestsTo('/recover-offline'), SLOWLY).toHaveLength(1)
  // No `times` is given, so level changes go on being refused until the faults are cleared.
  cloud.fail({ path: '/sync-scope', kind: 'status', status: 500 })
  await setLevel(launchId, 'audio')
  // Waits for the refusal itself, so that a failed change to 'audio' is known to be outstanding
  // when 'local' is chosen.
  await expect.poll(() => cloud.requestsTo('/sync-scope')[0]?.status, SLOWLY).toBe(500)

  expect(await page.evaluate((id) => desktopAPI.offline.queue.stopCloudSync(id), DIARY)).toMatchObject({ ok: true })
  // A recording that is still on this computer is addressed by its staging id behind `local:`, and
  // `localFlipped` reports that the local row was changed.
  expect(await setLevel(`local:${TALK}`, 'local')).toMatchObject({ ok: true, localFlipped: true })
  // The cloud still answers 500, so `ok` means that the choice was accepted here and not that the
  // cloud has it.
  expect(await setLevel(launchId, 'local')).toMatchObject({ ok: true })
  await signOut(page)

  // Marks where the second person's requests begin in the log. It is read after the sign-out and
  // before the next sign-in.
  const before = cloud.requests.length
  await signIn(page, other)
  // From here the cloud would accept the first person's outstanding changes, which is just what
  // must not happen under the other account.
  cloud.clearFaults()
  // A change of the second person's own makes the outbound sync run. Once its push is seen, the
  // absence of the other ids says something.
  await page.evaluate(
    (user_id) => desktopAPI.offline.folders.upsert({ id: 'f', user_id, name: 'Work' }),
    other.id as never,
  )
  await expect.poll(() => cloud.requestsTo('/folders/push'), SLOWLY).toHaveLength(1)
  await page.locator('[data-nav=all]').click()
  await page.getByText('Nothing recorded yet').waitFor()
  await signOut(page)
  // Taken before the first person returns, so this slice holds the second person's session. It
  // must not name any of the three recordings.
  const asked = JSON.stringify(cloud.requests.slice(before))
  for (const id of [DIARY, TALK, launchId]) expect(asked).not.toContain(id)

  // The choices that were held back belong to this account and can be sent now.
  await signIn(page, account)
  const levels = async () => {
    const { transcripts } = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body
    return Object.fromEntries(transcripts.map(({ fileName, syncScope }) => [fileName, syncScope]))
  }
  // What had arrived of the talk unnoticed is taken back, and the talk stays here.
  await expect.poll(levels, SLOWLY).toEqual({ Launch: 'local' })
  // Both recordings must still be listed as local. Vanishing from the cloud must not mean that
  // they were lost here.
  const kept = await page.evaluate(() => desktopAPI.offline.queue.listLocalOnly())
  expect(kept.map((row) => row.client_staging_id).sort()).toEqual([DIARY, TALK])
  // Searches the whole log and not just the slice, so the diary's text was not sent in the first
  // session either.
  expect(JSON.stringify(cloud.requests)).not.toContain('Nobody may read this')
})
