/** The notes of a finished recording, here and in the cloud, with the real language model of each. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { asStagingId } from '@shared/ids'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

/**
 * Follows typed notes from the database to the page, through a comment and the AI notes, and back
 * to the database. The recording and its notes are written in prepare over a connection that is
 * closed again; after the page reports that the writing is done, a second connection reads the
 * result from the same file. At the end the requests that reached the cloud are searched for the
 * notes and for the recording's id.
 */
const REVIEW = asStagingId('review')
const KEY = 'local-staging:review'
/**
 * The stamp in the last line, 00:42, is what the page later offers as the region "Marked at 0:42".
 */
const TYPED = '- Ask Robin about the zeppelins\n\n[~00:42] B: “We will send it.”'

test('typed notes are commented on and written up on this computer, and no word of them leaves it', async () => {
  // Filled in by prepare, where the folder is known, and needed again for the second connection.
  let database = ''
  const { page, cloud } = await launchSignedIn({
    prepare: ({ userDataDir, account }) => {
      // The database file needs its folder to exist, and with recursive it is no error if it
      // already does.
      mkdirSync(userDataDir, { recursive: true })
      database = join(userDataDir, DATABASE_FILE_NAME)
      const db = openAndMigrate(database)
      writeSetting(db, 'cpu_threads_auto', 'false')
      writeSetting(db, 'cpu_threads_manual', '1')
      const file = { clientStagingId: REVIEW, title: 'Budget', durationSeconds: 240, segments: meetingSegments(12) }
      addLocalRecording(db, userDataDir, account.id, file, { sync_scope: 'local' })
      saveMeetingNotes(db, KEY, { rawContent: TYPED })
      db.close()
    },
  })
  await page.evaluate(async () => {
    // The manifest is awaited before the download asks for a model by its id.
    await desktopAPI.offline.models.refreshManifest()
    await desktopAPI.offline.models.startDownload({ modelId: 'qwen3.5-2b-ud-q2-k-xl' })
  })
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).click()
  await page.getByRole('tab', { name: 'Notes' }).click()

  const moment = page.getByRole('region', { name: 'Marked at 0:42' })
  await moment.hover()
  await moment.getByRole('button', { name: 'Add a comment' }).click()
  await page.keyboard.type('Only on Monday')
  await page.keyboard.press('Enter')
  await page.getByText('Only on Monday').waitFor()

  await page.getByRole('button', { name: 'Write AI notes' }).click()
  const written = page.getByRole('textbox', { name: 'Enhanced notes' })
  await written.getByText('The budget is almost done', { exact: false }).first().waitFor({ timeout: 120_000 })
  // The number of seconds varies from run to run, so any digits will do. The stored notes are read
  // after this line has appeared.
  await page.getByText(/Written on this computer in \d+ s/).waitFor()
  expect(await written.textContent()).toContain('Only on Monday')

  const db = openAndMigrate(database)
  const stored = getMeetingNotes(db, KEY)
  // Closed before the checks, so a failing one leaves no open connection behind.
  db.close()
  // The comment follows the marked line after a blank line. As that line is the last of the notes,
  // the comment ends up at their very end.
  expect(stored?.raw_content).toBe(`${TYPED}\n\nOnly on Monday`)
  // Order matters here: the typed word stands before the marker and the model's word after it. The
  // class [\s\S] also matches line breaks, which a dot would not.
  expect(stored?.enhanced_content).toMatch(/zeppelins[\s\S]*<!--ai-start-->[\s\S]*budget/)
  // Whole requests are turned into text, so a match in the path counts as much as one in the body.
  const sent = cloud.requests.filter((request) => /zeppelins|review/.test(JSON.stringify(request)))
  expect(sent).toEqual([])
})
