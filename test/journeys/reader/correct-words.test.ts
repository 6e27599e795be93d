/** A recording of the cloud in the real application: heard from a word, and corrected everywhere. */

import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setMediaFile } from '@cloud/areas/media/media'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech } from '@test/fixtures/engines'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

const SEGMENTS = ['Jon said hi.', 'Then Jon left.'].map((text, index) => {
  const start = index * 5000
  const words = text
    .split(' ')
    .map((word, at) => ({ text: word, start: start + at * 500, end: start + at * 500 + 400 }))
  return { text, start, end: start + 1500, speaker: 'A', words }
})

test('a word is heard although the player cannot read the file, and a misheard name is corrected everywhere', async () => {
  let id = ''
  const { page, cloud, account } = await launchSignedIn({
    prepare({ cloud, account }) {
      const [seeded] = seedTranscripts(cloud, account, [{ name: 'Call', segments: SEGMENTS, durationSec: 140 }])
      id = seeded?.id ?? ''
      const key = `${randomUUID()}.aiff`
      const folder = join(cloud.dataDir, 'objects')
      mkdirSync(folder, { recursive: true })
      execFileSync('ffmpeg', ['-v', 'error', '-i', speech.people.path, join(folder, key)])
      const file = { key, contentType: 'audio/aiff', sizeBytes: 1, uploadId: null }
      setMediaFile(cloud.service.store, seeded?.mediaId ?? '', file)
    },
  })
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
  await expect.poll(() => page.locator('[data-reader-active=true]').textContent()).toBe('Then Jon left.')

  await page.getByText('Jon', { exact: true }).first().dblclick()
  await page.getByRole('button', { name: 'Correct' }).click()
  await page.keyboard.type('J$&n')
  await page.getByRole('button', { name: 'Replace all' }).click()
  await page.getByText('2 matches replaced').waitFor()
  await expect
    .poll(() => page.locator('[data-reader-line-start]').allTextContents())
    .toEqual(['J$&n said hi.', 'Then J$&n left.'])
  const stored = await cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`)
  expect(stored.body.transcript.fullText).toBe('J$&n said hi. Then J$&n left.')

  await page.getByRole('button', { name: 'Add to dictionary' }).click()
  await page.getByText('“J$&n” is in your dictionary').waitFor()
  expect((await page.evaluate(() => desktopAPI.settings.getAll())).custom_vocabulary).toBe('["J$&n"]')
})
