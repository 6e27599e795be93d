/*
 * Checks that choices made on a computer reach the cloud through failures and end in the right
 * state. The first test changes the level of one seeded transcript again and again, through a
 * refused request, an outage and a kill, and reads the level back from the cloud. The second edits
 * a prompt and a chat offline, then passes the prompt through the cloud to a second computer and
 * back. Both go through the page's `desktopAPI` and compare with what the cloud holds.
 */
import type { SyncScope, TranscriptsPage } from '@shared/cloud/transcripts'
import { asUserId } from '@shared/ids'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { copyReadyProfile } from '../support/ready-profile'

const SLOWLY = { timeout: 60_000 }

/**
 * `fromScope` is 'text' in each call, also when an earlier change has already moved the transcript
 * to another level.
 */
function changeLevel(page: Page, resourceId: string, toScope: SyncScope) {
  const flip = { resourceType: 'transcript', resourceId, fromScope: 'text', toScope } as const
  return page.evaluate((flip) => desktopAPI.syncScope.flip(flip), flip)
}

test("the level in the cloud ends as the person's last choice, past an outage and a kill", async () => {
  let id = ''
  const { app, page, cloud, account, computer } = await launchSignedIn({
    // Runs before `launchSignedIn` resolves, so `id` is filled by the time the first level is
    // changed.
    prepare({ cloud, account }) {
      id = seedTranscripts(cloud, account, [{ syncScope: 'text' }])[0]?.id ?? ''
    },
  })
  const levelInCloud = async () =>
    (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts[0]?.syncScope
  await changeLevel(page, id, 'everything')
  // Each change is awaited in the cloud before the next, so these two are known to have arrived
  // before failures begin.
  await expect.poll(levelInCloud, SLOWLY).toBe('everything')
  await changeLevel(page, id, 'audio')
  await expect.poll(levelInCloud, SLOWLY).toBe('audio')

  // One request is refused and those after it are served again, which leaves room for a retry.
  cloud.fail({ path: '/sync-scope', kind: 'status', status: 500, times: 1 })
  await changeLevel(page, id, 'everything')
  // It is tried again soon, which this may miss.
  await expect.poll(() => cloud.requestsTo('/sync-scope').length, SLOWLY).toBeGreaterThanOrEqual(3)
  // A newer choice arrives while the refused 'everything' may still be waiting for its retry.
  await changeLevel(page, id, 'private')
  await expect.poll(levelInCloud, SLOWLY).toBe('private')

  await cloud.stop()
  // Two choices are made with no cloud to take them and the application is killed right after, so
  // the last one must have been stored to survive.
  await changeLevel(page, id, 'text')
  await changeLevel(page, id, 'local')
  await app.kill()
  await cloud.start()
  await launchApp(computer)
  await expect.poll(levelInCloud, SLOWLY).toBe('local')
  // The final request must carry 'local'. If 'text' were sent after it, the cloud would end at the
  // older choice.
  expect(cloud.requestsTo('/sync-scope').at(-1)?.body).toMatchObject({ newScope: 'local' })
})

test('a chat and a prompt that were changed offline arrive once, and what another computer changes comes back', async () => {
  const { page, cloud, account } = await launchSignedIn()
  const userId = asUserId(account.id)
  await cloud.stop()
  await page.evaluate(async (user_id) => {
    const { chat, prompts } = desktopAPI.offline
    // Both titles are written under the id 'p', so the second replaces the first, and the cloud
    // should end with the single title 'Minutes'.
    for (const title of ['Draft', 'Minutes']) await prompts.upsert({ id: 'p', user_id, title, body: 'Write them' })
    await chat.upsertSession({ id: 'c', user_id, title: 'Dates' })
    await chat.upsertMessage({ id: 'm', user_id, session_id: 'c', role: 'user', content: 'When?' })
  }, userId)
  await cloud.start()
  // Read straight from the cloud's own tables. The comparison is exact, so a prompt or message
  // that was pushed twice into two rows would fail.
  const prompts = () => cloud.service.store.all('SELECT display_name AS title FROM prompts WHERE user_id = ?', userId)
  const messages = () => cloud.service.store.all('SELECT content FROM chat_messages')
  await expect.poll(() => [prompts(), messages()], SLOWLY).toEqual([[{ title: 'Minutes' }], [{ content: 'When?' }]])

  const { home } = copyReadyProfile(inject('readyProfile'), temporaryFolder())
  const other = await launchApp({ home, apiUrl: cloud.url })
  // Waits until the second computer's window shows its user menu before its cache is read.
  await other.page.locator('[data-user-menu]').waitFor()
  const cached = ({ page }: { page: Page }) => page.evaluate(() => desktopAPI.promptCache.listCached())
  // The prompt was written on the first computer, so the second can list it only after fetching it
  // from the cloud.
  await expect.poll(() => cached(other), SLOWLY).toMatchObject([{ displayName: 'Minutes' }])
  await other.page.evaluate(
    (user_id) => desktopAPI.offline.prompts.upsert({ id: 'p', user_id, title: 'From the laptop', body: 'Write' }),
    userId,
  )
  // Still one row: the second computer reused the id 'p', so its title replaces 'Minutes' instead
  // of adding a prompt.
  await expect.poll(prompts, SLOWLY).toEqual([{ title: 'From the laptop' }])
  // A change of its own has this computer look at once.
  await page.evaluate((user_id) => desktopAPI.offline.folders.upsert({ id: 'f', user_id, name: 'Work' }), userId)
  await expect.poll(() => cached({ page }), SLOWLY).toMatchObject([{ displayName: 'From the laptop' }])
})
