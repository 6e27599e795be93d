/** The speakers of a recording on this computer and of one in the cloud, named and corrected in the real application. */
import { copyFileSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { listTranscripts } from '@cloud/areas/transcripts/transcripts'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { asStagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech, writeLanguageModel } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'

/**
 * Names and corrects speakers in two recordings with the same lines, one on this computer and one
 * in the cloud. The local one goes first: a name is suggested by the model, shared by two voices,
 * changed and taken back, with the local JSON file read after each change. Then a single line is
 * given to another speaker and back in both recordings. The search for words that went to the
 * cloud stands between these parts, because the last step sends a name there on purpose.
 */
const REVIEW = asStagingId('review')
/**
 * The order counts, since the test picks lines by position: number 1 belongs to B and number 3 to
 * A, counted from 0.
 */
const LINES = [
  ['A', 'Welcome to the review. The deck is done up to the third pier.'],
  ['B', 'Hello, I am Priya. I left six samples on the roof, three of oak and three of larch.'],
  ['C', 'Larch then. But the screws rust into it, you can see the marks from the ferry.'],
  ['A', 'Tomás, could you ask the carpenter?'],
  ['D', 'Yes, I will ask him on Friday.'],
  ['B', 'Then we turn the lamps, or we take lower ones.'],
  ['C', 'Lower ones are cheaper.'],
] as const
/**
 * The unit is 1 for seconds and 1000 for milliseconds. The fifth line has 30 characters, so it
 * runs from 40 to 40 + 4 + 1.5 = 45.5 seconds, or from 40000 to 45500. A text below 120 characters
 * ends before the next one starts.
 */
const segmentsIn = (unit: number) =>
  LINES.map(([letter, text], index) => ({
    start: index * 10 * unit,
    end: (index * 10 + 4 + text.length / 20) * unit,
    speaker: `Speaker ${letter}`,
    text,
  }))

/**
 * Both quotes occur in the lines, but only the first is a speaker giving a name. The second takes
 * a word from a sentence about marks on the screws, and the test expects it not to be offered.
 */
const SUGGESTED = {
  suggestions: [
    {
      label: 'Speaker B',
      name: 'Priya',
      confidence: 'high',
      evidence: 'self',
      quote: 'Hello, I am Priya.',
      at: '0:10',
    },
    { label: 'Speaker C', name: 'Ferry', confidence: 'high', evidence: 'self', quote: 'from the ferry', at: '0:20' },
  ],
}

test('a voice is named once for the whole recording, and a line is given to somebody else', async () => {
  let staging = ''
  const { page, cloud, account } = await launchSignedIn({
    prepare: ({ userDataDir, account, cloud }) => {
      mkdirSync(userDataDir, { recursive: true })
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const file = {
        clientStagingId: REVIEW,
        title: 'Harbour bridge',
        durationSeconds: 75,
        segments: segmentsIn(1),
        attendees: ['Priya Nair', 'Aiko Brandt', 'Meeting room'],
      }
      const { jsonPath, audioPath } = addLocalRecording(db, userDataDir, account.id, file, { sync_scope: 'local' })
      // Keeps the path of the transcript file, from which stored reads the names later.
      staging = jsonPath
      copyFileSync(speech.people.path, audioPath)
      // The texts are saved with labels such as "Speaker B". The summary is later expected to show
      // the name in that place.
      saveLocalEnrichment(db, {
        stagingId: REVIEW,
        oneLinerSummary: 'Speaker B left samples, and the railing will be larch.',
        summaryMarkdown: '- Speaker B left six samples.\n- Speaker D asks the carpenter.',
        parsedActionItems: [{ action: 'Ask the carpenter', owner: 'Speaker D', due: 'Friday' }],
      })
      writeSetting(db, 'cpu_threads_auto', 'false')
      writeSetting(db, 'cpu_threads_manual', '1')
      db.close()
      const model = writeLanguageModel(JSON.stringify(SUGGESTED), join(userDataDir, 'names.gguf'))
      // The model is put where downloads come from and is not installed yet, so the first request
      // for names meets the message that one is needed.
      writeModelsSource(cloud.modelsSource, { llm: model })
      seedTranscripts(cloud, account, [
        { name: 'Cloud review', durationSec: 75, segments: segmentsIn(1000), speakers: [] },
      ])
    },
  })
  failOnPageErrors(page, /404.*people.in-recording/)
  // Reads the file anew at every call, which lets a poll see a change as soon as it is written.
  const stored = (): StagingTranscript => JSON.parse(readFileSync(staging, 'utf8'))
  const column = page.getByRole('region', { name: 'Who spoke' })
  const words = page.getByRole('tabpanel', { name: 'Transcript' })
  const open = async (name: string) => {
    await page.locator('[data-nav=all]').click()
    await page.locator('[data-recording-list]').getByRole('link', { name }).click()
    await page.getByRole('tab', { name: 'Transcript' }).click()
    await column.waitFor()
  }

  await open('Harbour bridge')
  await column.getByRole('button', { name: 'Suggest names' }).click()
  await column.getByText('This needs a language model on this computer').waitFor()
  await page.evaluate(async () => {
    await desktopAPI.offline.models.refreshManifest()
    await desktopAPI.offline.models.startDownload({ modelId: 'qwen3.5-2b-ud-q2-k-xl' })
  })
  await column.getByRole('button', { name: 'Suggest names' }).click()
  const accept = column.getByRole('button', { name: 'Yes, this is Priya' })
  await accept.waitFor({ timeout: 120_000 })
  // Two suggestions came from the model and one is shown.
  expect(await column.getByText('Looks like').count()).toBe(1)
  await accept.press('Enter')
  // The name is stored under the speaker's letter, so it holds for the whole recording and not for
  // one line.
  await expect.poll(() => stored().speakerNames).toEqual({ B: 'Priya' })

  await column.getByRole('textbox', { name: 'Speaker C' }).fill('Priya')
  await page.keyboard.press('Enter')
  // Four voices were listed. Two of them now share a name and form one entry, which leaves three.
  await expect.poll(() => column.getByRole('listitem').count()).toBe(3)
  // The second badge belongs to speaker B, so the renaming below starts from a line and not from
  // the column.
  await words.locator('[data-speaker-badge]').nth(1).press('Enter')
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await words.getByRole('textbox', { name: 'Name of the speaker' }).waitFor()
  await page.keyboard.type('Priya Nair')
  await page.keyboard.press('Enter')
  // B and C had the same name, so renaming from one line changes both.
  await expect.poll(() => stored().speakerNames).toEqual({ B: 'Priya Nair', C: 'Priya Nair' })
  // Until then, the button undoes the renaming before.
  await page.getByText('Priya is now Priya Nair').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  // One undo takes back both entries together, to the shared name from before.
  await expect.poll(() => stored().speakerNames).toEqual({ B: 'Priya', C: 'Priya' })
  await page.getByRole('tab', { name: 'Summary' }).click()
  await page.getByText('Priya left six samples').waitFor()
  // This has to stand before the cloud recording is renamed, because that step sends a matching
  // name to the account.
  expect(cloud.requests.filter((request) => /Priya|samples|oc1-/.test(JSON.stringify(request)))).toEqual([])

  for (const name of ['Harbour bridge', 'Cloud review']) {
    await open(name)
    const badges = words.locator('[data-speaker-badge]')
    const before = await badges.allTextContents()
    // The fourth line is spoken by A, who also has the first.
    await badges.nth(3).focus()
    await page.keyboard.press('Enter')
    await page.getByRole('menu').waitFor()
    await page.keyboard.type('speaker d')
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    // with returns a changed copy, so before stays as it was for the comparison after the way
    // back. One badge may differ; the first line keeps its speaker.
    await expect.poll(() => badges.allTextContents()).toEqual(before.with(3, 'Speaker D'))
    await badges.nth(3).click()
    await page.getByRole('menuitem', { name: 'Back to Speaker A' }).click()
    await expect.poll(() => badges.allTextContents()).toEqual(before)
  }

  // The cloud recording was opened last in the loop, so the column now shows its speakers.
  await column.getByLabel('Speaker B', { exact: true }).fill('Priya Nair')
  await page.keyboard.press('Enter')
  await words.getByText('Priya Nair').first().waitFor()
  await page.getByText('Speaker B is now Priya Nair').waitFor()
  // The store is read once without a poll, so the message above has to be awaited first.
  expect(listTranscripts(cloud.service.store, account.id, { limit: 1 })[0]?.speakerNames).toEqual(['Priya Nair'])
})
