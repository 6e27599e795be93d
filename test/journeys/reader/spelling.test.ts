/** What was said in a recording on this computer is found in the search, and corrected by the person's dictionary. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { asStagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'

/**
 * The recogniser's wording of the first line. LINES[0] is the same sentence after the dictionary's
 * fix from “green house” to “Greenhouse”, so undoing that fix must bring this text back.
 */
const HEARD = 'Welcome. Today we choose where the data of the green house lives.'
const LINES = [
  'Welcome. Today we choose where the data of the Greenhouse lives.',
  'I would take Superbase, because the gauges can write to it directly.',
  'Then Superbase it is, and Jones pays for the first year.',
  'The nursery needs its own tables in Superbase.',
]

test('a misheard name is found by the words around it, and replaced in one place and then everywhere; an earlier correction is undone', async () => {
  let jsonPath = ''
  const { page } = await launchSignedIn({
    async prepare({ cloud, userDataDir, account }) {
      await cloud.call(account, 'PUT', '/preferences/vocabulary', { terms: ['Supabase', 'Jonas'] })
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // The four lines start at 0, 20, 40 and 60 seconds and last 15 each. The labels checked
      // below follow from this: “0:20” is the second line and “01:00” the fourth.
      const segments = LINES.map((text, index) => ({ text, start: index * 20, end: index * 20 + 15, speaker: 'A' }))
      const fixes = [{ from: 'green house', to: 'Greenhouse' }]
      const corrected = { index: 0, text: HEARD, fixedText: LINES[0] ?? '', fixes }
      const talk = {
        clientStagingId: asStagingId('talk'),
        title: 'Planning',
        durationSeconds: 80,
        segments,
        vocabularyAutoApplied: { segments: [corrected] },
      }
      jsonPath = addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' }).jsonPath
      db.close()
    },
  })
  failOnPageErrors(page)
  // Read from disk at each call, so the checks see what was saved and not just what the page
  // shows.
  const stored = (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8'))
  // Counts lines, not occurrences: 0 at first, 1 after the single replacement, 3 once the other
  // two lines follow.
  const timesCorrected = () => stored().segments.filter(({ text }) => text.includes('Supabase')).length

  await page.keyboard.press('Control+k')
  // Neither word is misheard, and both stand in the fourth line, next to “Superbase”.
  await page.keyboard.type('nursery tables')
  await page
    .getByRole('group', { name: 'On this computer' })
    .getByRole('option', { name: /^Planning.*01:00/ })
    .waitFor()
  await page.keyboard.press('Enter')

  const spelling = page.getByRole('region', { name: 'Spelling' })
  await spelling.getByRole('button', { name: '2 words are spelled differently in your dictionary' }).click()
  await spelling.getByRole('button', { name: 'Replace “Superbase” at 0:20' }).click()
  await expect.poll(timesCorrected).toBe(1)
  await page.locator('[data-reader-text-line]', { hasText: 'I would take Supabase' }).waitFor()
  await spelling.getByRole('button', { name: 'Keep “Jones”' }).click()
  await spelling.getByRole('button', { name: 'Replace “Superbase” with “Supabase”' }).press('Enter')
  await expect.poll(timesCorrected).toBe(3)
  // “Jones” was kept, so replacing the other word everywhere must leave it alone.
  expect(stored().segments[2]?.text).toBe('Then Supabase it is, and Jones pays for the first year.')

  await spelling.getByRole('button', { name: '1 word was corrected by your dictionary' }).click()
  await spelling.getByRole('button', { name: 'Undo' }).click()
  // With nothing left to replace or undo the region goes away, and only then is the file read once
  // more.
  await spelling.waitFor({ state: 'detached' })
  expect(stored().segments[0]?.text).toBe(HEARD)
})
