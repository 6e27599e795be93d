/** What was said and shown in a recording is found in the search, and its words are corrected, here and in the cloud. */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { markShotDone, upsertCloudShots } from '@main/database/local/screenshot-text'
import { openAndMigrate } from '@main/database/open'
import type { Db } from '@main/database/statements'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { asStagingId, asUserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectFocused, failOnPageErrors } from '../support/page-steps'

const HEARD = 'Welcome. Today we choose where the data of the green house lives.'
const LINES = [
  'Welcome. Today we choose where the data of the Greenhouse lives.',
  'I would take Superbase, because the gauges can write to it directly.',
  'Then Superbase it is, and Jones pays for the first year.',
  'The nursery needs its own tables in Superbase.',
]

/** Kept on this computer, with one word that the dictionary has corrected. Returns the path of its text. */
function addPlanning(db: Db, userDataDir: string, account: TestAccount): string {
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
  return addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' }).jsonPath
}

const SLIDES = [
  ['darkgreen', 'Welcome'],
  ['navy', 'Roadmap\nThe greenhouse opens in June.\nThe nursery follows in autumn, once the heating has been renewed.'],
  ['maroon', 'Budget\nHeating 4,200'],
] as const

async function addSlides(db: Db, cloud: TestCloud, account: TestAccount): Promise<void> {
  const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, account, [
    { name: 'Harbour', durationSec: (3 * MINUTE) / SECOND },
  ])
  const userId = asUserId(account.id)
  for (const [index, [colour, text]] of SLIDES.entries()) {
    const timestamp = 30 + index * 45
    const { body } = await cloud.call<{ screenshotId: string }>(account, 'POST', `/screenshot/media/${mediaId}`, {
      imageData: `data:image/png;base64,${pictureOf(colour)}`,
      ...{ timestamp, width: 1280, height: 720 },
    })
    const shots = [{ id: body.screenshotId, timestampMs: timestamp * SECOND, url: null }]
    upsertCloudShots(db, userId, id, shots, { isWhole: false, urlExpiresAt: 0 })
    markShotDone(db, userId, `cloud:${body.screenshotId}`, { text, language: null, engine: 'test' })
  }
}

function pictureOf(colour: string): string {
  const input = ['-f', 'lavfi', '-i', `color=${colour}:size=1280x720`, '-frames:v', '1']
  return execFileSync('ffmpeg', ['-v', 'error', ...input, '-f', 'image2pipe', '-c:v', 'png', '-']).toString('base64')
}

const SEGMENTS = ['Tim said hi.', 'Then Tim left.'].map((text, index) => {
  const start = index * 5000
  const words = text
    .split(' ')
    .map((word, at) => ({ text: word, start: start + at * 500, end: start + at * 500 + 400 }))
  return { text, start, end: start + 1500, speaker: 'A', words }
})

/** In the cloud, with sound that no browser can read. Returns its id. */
function addCall(cloud: TestCloud, account: TestAccount): string {
  const [seeded] = seedTranscripts(cloud, account, [{ name: 'Call', segments: SEGMENTS, durationSec: 140 }])
  const key = `${randomUUID()}.aiff`
  const folder = join(cloud.dataDir, 'objects')
  mkdirSync(folder, { recursive: true })
  execFileSync('ffmpeg', ['-v', 'error', '-i', speech.people.path, join(folder, key)])
  const file = { key, contentType: 'audio/aiff', sizeBytes: 1, uploadId: null }
  setMediaFile(cloud.service.store, seeded?.mediaId ?? '', file)
  return seeded?.id ?? ''
}

test('words are found in the search, also on a slide, and corrected: by the dictionary, and a misheard name everywhere', async () => {
  let [jsonPath, id] = ['', '']
  const { page, cloud, account } = await launchSignedIn({
    async prepare({ cloud, userDataDir, account }) {
      await cloud.call(account, 'PUT', '/preferences/vocabulary', { terms: ['Supabase', 'Jonas'] })
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      jsonPath = addPlanning(db, userDataDir, account)
      await addSlides(db, cloud, account)
      db.close()
      id = addCall(cloud, account)
    },
  })
  // The player says so when it cannot read a file.
  failOnPageErrors(page, /audio playback error/)
  const stored = (): StagingTranscript => JSON.parse(readFileSync(jsonPath, 'utf8'))
  const timesCorrected = () => stored().segments.filter(({ text }) => text.includes('Supabase')).length

  await page.keyboard.press('Control+k')
  await expectFocused(page).toBe('Search')
  await page.keyboard.type('nursery tables')
  await page
    .getByRole('group', { name: 'On this computer' })
    .getByRole('option', { name: /^Planning.*1:00/ })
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
  expect(stored().segments[2]?.text).toBe('Then Supabase it is, and Jones pays for the first year.')

  await spelling.getByRole('button', { name: '1 word was corrected by your dictionary' }).click()
  await spelling.getByRole('button', { name: 'Undo' }).click()
  await spelling.waitFor({ state: 'detached' })
  expect(stored().segments[0]?.text).toBe(HEARD)

  // A word on a slide is found in the search, which opens the recording at that slide.
  await page.keyboard.press('Control+2')
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Harbour' }).waitFor()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('autumn')
  await page.getByRole('group', { name: 'Slides' }).getByRole('option').waitFor()
  await page.keyboard.press('Enter')

  const slide = page.getByRole('tabpanel', { name: 'Screenshots' }).locator('li[aria-current=true]')
  await slide.getByText('The greenhouse opens in June.').waitFor()
  await slide.getByRole('button', { name: 'Play from 1:15' }).waitFor()
  expect(await page.getByRole('tabpanel', { name: 'Screenshots' }).locator('li').count()).toBe(3)

  // A word is heard although the player cannot read the file, and a misheard name is corrected everywhere.
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Call' }).click()
  await page.getByRole('tab', { name: 'Transcript' }).click()
  await page.getByText('left.', { exact: true }).click()
  const sound = () =>
    page.evaluate(() => {
      const media = document.querySelector('audio')
      return media && !media.paused && media.currentTime
    })
  await expect.poll(sound).toBeGreaterThan(6)
  await expect.poll(() => page.locator('[data-reader-active=true]').textContent()).toBe('Then Tim left.')

  await page.getByText('Tim', { exact: true }).first().dblclick()
  await page.getByRole('button', { name: 'Correct' }).click()
  await page.keyboard.type('T$&m')
  await page.getByRole('button', { name: 'Replace all' }).click()
  await page.getByText('2 matches replaced').waitFor()
  // This message goes by itself.
  await page.getByRole('button', { name: 'Add to dictionary' }).click()
  await page.getByText('“T$&m” is in your dictionary').waitFor()
  expect((await page.evaluate(() => desktopAPI.settings.getAll())).custom_vocabulary).toBe(
    '["Supabase","Jonas","T$&m"]',
  )
  await expect
    .poll(() => page.locator('[data-reader-line-start]').allTextContents())
    .toEqual(['T$&m said hi.', 'Then T$&m left.'])
  const inAccount = await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`)
  expect(inAccount.body.transcript.fullText).toBe('T$&m said hi. Then T$&m left.')
})
