/** Recordings that lie in the person's storage at another company, transcribed in the cloud and on this computer. */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { sliceWav } from '@node/speech/wav-file'
import type { SessionsReply } from '@shared/cloud/sessions'
import { speech } from '@test/fixtures/engines'
import { expect, test } from 'vitest'
import { launchReady } from '../support/transcription-steps'

const TRANSCRIBED = { timeout: 240_000 }

test('a storage is connected in the browser, and its files are transcribed; one whose download broke is tried again', async () => {
  const { app, page, cloud, account } = await launchReady({
    models: { llm: null, embedding: null },
    async prepare({ cloud, account }) {
      const talks = join(cloud.dataDir, 'storage-providers', account.id, 'dropbox', 'Talks')
      mkdirSync(talks, { recursive: true })
      for (const path of ['../Interview.wav', 'Why bridges hum.wav']) {
        await sliceWav(speech.people.path, 0, 18, join(talks, path))
      }
    },
  })
  const main = page.getByRole('main')
  const dropbox = main.getByRole('listitem').filter({ hasText: 'Dropbox' })

  await page.evaluate(() => {
    location.hash = '#/upload'
  })
  await main.getByText('From cloud storage').click()
  await dropbox.getByRole('button', { name: 'Connect' }).click()
  await dropbox.getByText('Go on in your browser').waitFor()
  await expect.poll(() => app.openedOutside()).toHaveLength(1)
  const [consentPage = ''] = app.openedOutside()
  await fetch(consentPage, {
    method: 'POST',
    headers: { Origin: cloud.url },
    body: new URLSearchParams({ answer: 'yes' }),
  })
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await dropbox.getByRole('button', { name: 'Open' }).click()

  await main.getByRole('checkbox', { name: /^Interview/ }).click()
  await main.getByRole('radio', { name: 'Cloud' }).click()
  await main.getByRole('button', { name: 'Transcribe 1 file' }).click()
  await main.getByRole('listitem').filter({ hasText: 'Uploaded' }).waitFor(TRANSCRIBED)
  const sessions = async () => (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body.sessions
  await expect.poll(sessions, TRANSCRIBED).toMatchObject([{ name: 'Interview', media_status: 'completed' }])

  await main.getByRole('button', { name: 'Talks' }).click()
  await main.getByRole('checkbox', { name: /^Why bridges hum/ }).click()
  await main.getByRole('radio', { name: 'This computer' }).click()
  const restore = cloud.fail({ kind: 'cut', path: '/content' })
  await main.getByRole('button', { name: 'Transcribe 1 file' }).click()
  const retry = main.getByRole('button', { name: 'Retry' })
  await retry.waitFor()
  restore()
  await retry.click()
  await main.getByRole('button', { name: 'Open transcript' }).click(TRANSCRIBED)
  await page.getByRole('heading', { level: 1, name: 'Why bridges hum' }).waitFor()
  expect(readdirSync(join(app.userDataDir, 'quorvel-hub-capture'))).toEqual([])
})
