/** A recording on this computer in the real application: read, changed, played and deleted. */

import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { saveLocalChapters } from '@main/database/local/chapters'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { asStagingId } from '@shared/ids'
import { speech } from '@test/fixtures/engines'
import { filesHolding } from '@test/fixtures/files-holding'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, failOnPageErrors } from '../support/page-steps'

const REVIEW = asStagingId('review')
const RECAP = 'The railing will be larch with covered screws, and the footpath closes in March.'

const SEGMENTS = [
  ['A', 'The deck is done up to the third pier.'],
  ['A', 'What we do not have is a decision on the railing, and the carpenter wants one by the end of the month.'],
  [
    'B',
    'I left six samples on the roof, three of oak and three of larch. After the rain the oak looks like a wet dog.',
  ],
  ['C', 'Larch then. But the screws rust into it, you can see the marks from the ferry. Could we cover them?'],
  ['A', 'Next thing, the lamps. The ones in the drawing shine into the cabins of the ferry.'],
  ['B', 'Then we turn them, or we take lower ones.'],
].map(([letter, text = ''], index) => ({ start: index * 20, end: index * 20 + 19, speaker: `Speaker ${letter}`, text }))

function addRecordings(userDataDir: string, userId: string): void {
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  const review = { clientStagingId: REVIEW, title: 'Harbour bridge', durationSeconds: 120, segments: SEGMENTS }
  const { audioPath } = addLocalRecording(db, userDataDir, userId, review, { sync_scope: 'local' })
  copyFileSync(speech.people.path, audioPath)
  saveLocalEnrichment(db, {
    stagingId: REVIEW,
    oneLinerSummary: RECAP,
    summaryMarkdown: '- Larch keeps its colour outside; oak went dark.\n- The lamps must **not shine** into the ferry.',
    parsedActionItems: [{ action: 'Ask the carpenter for covered screws', owner: 'Aiko', due: 'Friday' }],
  })
  const chapters = [
    { start: 0, end: 80, headline: 'Railing: oak or larch', summary: 'Larch stands the rain better.' },
    { start: 80, end: 120, headline: 'The lamps', summary: 'They are turned or lowered.' },
  ]
  saveLocalChapters(db, { stagingId: REVIEW, chapters, generatedAt: 1, modelId: 'model' })
  addLocalRecording(db, userDataDir, 'somebody-else', { clientStagingId: 'theirs' })
  db.close()
}

test('a local recording is read, follows its changes, plays, and leaves no word behind', async () => {
  let folder = ''
  const { page, computer } = await launchSignedIn({
    prepare: ({ userDataDir, account }) => {
      folder = userDataDir
      addRecordings(userDataDir, account.id)
    },
  })
  // A player may still be reading the recording when it is deleted.
  failOnPageErrors(page, /404.*media.staging/)
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Harbour bridge' }).click()
  await page.getByRole('tabpanel', { name: 'Summary' }).getByText(RECAP).waitFor()
  await page.getByRole('tab', { name: 'Transcript' }).click()
  await page.getByText('third pier. What we do not have').waitFor()
  await page.getByRole('navigation', { name: 'Chapters' }).getByRole('button', { name: 'The lamps' }).click()
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  await page.locator('[data-reader-active=true]').getByText('Next thing, the lamps').waitFor()

  await page.evaluate((id) => desktopAPI.offline.queue.setSpeakerName(id, 'Speaker B', 'Priya Nair'), REVIEW)
  await page.getByRole('tabpanel', { name: 'Transcript' }).getByText('Priya Nair').first().waitFor()
  await page.getByRole('heading', { level: 1 }).hover()
  await page.getByRole('button', { name: 'Rename' }).click()
  await page.getByRole('textbox', { name: 'Name of the recording' }).fill('Weekly review')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: 'Weekly review' }).waitFor()

  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  const message = page.getByRole('listitem').filter({ hasText: 'Recording deleted' })
  // It stays as long as the pointer is on it.
  await message.hover()
  await expectAt(page, '/transcripts', 'All recordings')
  await page.getByRole('link', { name: 'Weekly review' }).waitFor({ state: 'detached' })
  await message.getByRole('button', { name: 'Undo' }).click()
  await page.getByRole('link', { name: 'Weekly review' }).click()

  const heard = await page.evaluate(async (id) => {
    const reply = await desktopAPI.offline.queue.getAudioPath(id)
    const audio = new Audio(reply.ok ? reply.fileUrl : '')
    audio.currentTime = 5
    await new Promise((resolve, reject) => Object.assign(audio, { onseeked: resolve, onerror: reject }))
    return { duration: audio.duration, ofAnother: (await fetch('/media/staging/theirs')).status }
  }, REVIEW)
  expect(heard).toEqual({ duration: expect.closeTo(speech.people.truth.duration, 0), ofAnother: 404 })

  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Weekly review' }).waitFor()
  expect(filesHolding(folder, 'covered screws')).not.toEqual([])
  await page.evaluate((id) => desktopAPI.offline.queue.deleteLocalRow(id), REVIEW)
  await page.getByRole('link', { name: 'Weekly review' }).waitFor({ state: 'detached' })
  // The search learns of it a moment later.
  for (const words of ['covered screws', 'a wet dog']) {
    await expect.poll(() => filesHolding(computer.home, words)).toEqual([])
  }
})

test('the reader leads from no language model to a summary, of which nothing stays after the deletion', async () => {
  const said = 'Nobody must hear of the zeppelins.'
  const recap = 'The team will send the budget on Monday'
  const { page, computer } = await launchSignedIn({
    prepare: ({ userDataDir, account }) => {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      writeSetting(db, 'cpu_threads_auto', 'false')
      writeSetting(db, 'cpu_threads_manual', '1')
      const segments = [...meetingSegments(12), { start: 240, end: 245, text: said }]
      const file = { clientStagingId: REVIEW, title: 'Budget', durationSeconds: 245, segments }
      addLocalRecording(db, userDataDir, account.id, file, { sync_scope: 'local' })
      db.close()
    },
  })
  const summary = page.getByRole('tabpanel', { name: 'Summary' })
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).click()
  await page.getByRole('tab', { name: 'Summary' }).click()
  await summary.getByRole('link', { name: 'Open Local Mode settings' }).click()
  await expectAt(page, '/settings?section=offline')
  await page.goBack()

  await page.evaluate(async () => {
    await desktopAPI.offline.models.refreshManifest()
    await desktopAPI.offline.models.startDownload({ modelId: 'qwen3.5-2b-ud-q2-k-xl' })
  })
  await summary.getByRole('button', { name: 'Write the summary' }).click()
  await summary.getByText(recap).first().waitFor({ timeout: 90_000 })
  await page.getByRole('navigation', { name: 'Chapters' }).getByRole('listitem').waitFor({ timeout: 90_000 })
  expect(await summary.getByRole('heading', { name: 'Summary', exact: true }).count()).toBe(0)

  await page.evaluate((id) => desktopAPI.offline.queue.deleteLocalRow(id), REVIEW)
  await page.getByText('This recording is not here').waitFor()
  await expect.poll(() => filesHolding(computer.home, said)).toEqual([])
  // The test's language model holds its own answer.
  await expect.poll(() => filesHolding(computer.home, recap).filter((path) => !path.endsWith('.gguf'))).toEqual([])
})
