/** The words of a slide lead to the moment at which it was shown. */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { markShotDone, upsertCloudShots } from '@main/database/local/screenshot-text'
import { openAndMigrate } from '@main/database/open'
import { asUserId } from '@shared/ids'
import { MINUTE, SECOND } from '@shared/time/durations'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'

/**
 * Seeds a cloud recording with three slides, searches for a word that stands on the second, and
 * expects the recording to open at that slide. The pictures are uploaded to the cloud, while their
 * words are written straight into the local database, tied together by the ids the upload returns.
 * As the pictures are plain colours, a hit can come from the stored words alone.
 */
const SLIDES = [
  ['darkgreen', 'Welcome'],
  ['navy', 'Roadmap\nThe greenhouse opens in June.\nThe nursery follows in autumn, once the heating has been renewed.'],
  ['maroon', 'Budget\nHeating 4,200'],
] as const

test('a word on a slide is found in the search, which opens the recording at that slide', async () => {
  const { page } = await launchSignedIn({
    async prepare({ cloud, account, userDataDir }) {
      // The length works out at 3 * 60 = 180 seconds, which leaves room for the last slide at 120.
      const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, account, [
        { name: 'Planning', durationSec: (3 * MINUTE) / SECOND },
      ])
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const userId = asUserId(account.id)
      for (const [index, [colour, text]] of SLIDES.entries()) {
        // The slides stand at 30, 75 and 120 seconds. The second is therefore the one the page
        // offers as "Play from 1:15".
        const timestamp = 30 + index * 45
        const { body } = await cloud.call<{ screenshotId: string }>(account, 'POST', `/screenshot/media/${mediaId}`, {
          imageData: `data:image/png;base64,${pictureOf(colour)}`,
          ...{ timestamp, width: 1280, height: 720 },
        })
        // The upload took seconds and the database takes milliseconds, so 75 becomes 75000.
        const shots = [{ id: body.screenshotId, timestampMs: timestamp * SECOND, url: null }]
        upsertCloudShots(db, userId, id, shots, { isWhole: false, urlExpiresAt: 0 })
        // The local key is the cloud's id with "cloud:" in front. The words are stored as
        // finished, so nothing has to be read from the picture.
        markShotDone(db, userId, `cloud:${body.screenshotId}`, { text, language: null, engine: 'test' })
      }
      db.close()
    },
  })
  failOnPageErrors(page)
  await page.keyboard.press('Control+2')
  // The list is waited for before the search opens, so the recording is known to the page by then.
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Planning' }).waitFor()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('greenhouse')
  // Waiting on a locator fails if it matches several elements, so this also demands that a single
  // slide is found.
  await page.getByRole('group', { name: 'Slides' }).getByRole('option').waitFor()
  await page.keyboard.press('Enter')

  const slide = page.getByRole('tabpanel', { name: 'Screenshots' }).locator('li[aria-current=true]')
  await slide.getByText('The greenhouse opens in June.').waitFor()
  await slide.getByRole('button', { name: 'Play from 1:15' }).waitFor()
  // The other slides stay in the list; the hit is marked among them.
  expect(await page.getByRole('tabpanel', { name: 'Screenshots' }).locator('li').count()).toBe(3)
})

function pictureOf(colour: string): string {
  // Produces a single frame of one colour, which ffmpeg writes to its standard output as PNG. The
  // output stays a buffer until it is encoded, as reading it as text would damage the picture.
  const input = ['-f', 'lavfi', '-i', `color=${colour}:size=1280x720`, '-frames:v', '1']
  return execFileSync('ffmpeg', ['-v', 'error', ...input, '-f', 'image2pipe', '-c:v', 'png', '-']).toString('base64')
}
