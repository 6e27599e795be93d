/** What crashes and failed saves left behind outlives every start, and comes back from the recover page. */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { insertTranscribeJob } from '@main/database/local/transcribe-queue'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { writeSetting } from '@main/database/settings'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { asUserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { seedSessions } from '@test/fixtures/cloud/seeds/sessions'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech } from '@test/fixtures/engines'
import { READY_MODELS } from '@test/fixtures/ready-models'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'
import { expectAt } from '../support/page-steps'
import { launchReady, watchJobs } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

const rows = (page: Page) => page.getByRole('main').getByRole('listitem')

function writeSpeech(path: string, seconds: number): void {
  const toWav = ['-t', `${seconds}`, '-ar', '16000', '-ac', '1', '-bitexact', path]
  execFileSync('ffmpeg', ['-v', 'error', '-i', speech.people.path, ...toWav])
}

/** As a meeting on this computer does, until the application is killed. */
function record(page: Page, sessionId: string, wav: Buffer): Promise<void> {
  return page.evaluate(
    async ([sessionId, pcm]) => {
      const { id } = await desktopAPI.meeting.start({ processingScope: 'local' })
      await desktopAPI.recording.setState({ kind: 'meeting', meetingSessionId: id, startedAt: Date.now() })
      await desktopAPI.audio.startWriter(sessionId, 16_000)
      await desktopAPI.audio.writeChunk(Uint8Array.from(atob(pcm), (byte) => byte.charCodeAt(0)))
    },
    [sessionId, wav.subarray(WAV_HEADER_BYTES).toString('base64')] as const,
  )
}

test('starts delete nothing that can be recovered, and what is recovered becomes one recording', async () => {
  let folder = ''
  const wavOf = (name: string) => join(folder, `${name}.wav`)
  const { app, page, db, account, computer } = await launchReady({
    controlled: true,
    models: { llm: null },
    prepare({ cloud, account, userDataDir }) {
      folder = join(userDataDir, 'recordings')
      mkdirSync(folder, { recursive: true })
      // In the library, so the next start deletes it. It is the oldest, so the clean-up has by then seen the others.
      writeSpeech(wavOf('completed-wav-listed'), 8)
      writeSpeech(wavOf('completed-wav-finished'), 8)
      writeSpeech(wavOf('completed-wav-old'), 8)
      writeSpeech(wavOf('active-wav-clip'), 1)
      seedTranscripts(cloud, account, [{ streamingSessionId: 'wav-listed' }])
      seedSessions(cloud, account, [{ streamingSessionId: 'wav-finished' }])
    },
  })
  // A recording that went to the cloud would leave the list of those on this computer.
  writeSetting(db, 'offline_default_sync_level', 'local')
  // The clean-up knows the streaming sessions from the last list that was shown.
  await page.locator('[data-nav=all]').click()
  await expect.poll(() => page.evaluate(async () => (await desktopAPI.cache.getSessions()).length)).toBe(2)
  insertSaveQueueItem(db, asUserId(account.id), {
    id: 'm-old',
    status: 'failed',
    // After three tries a start no longer saves it by itself, and its sound is not in use.
    retry_count: 3,
    streaming_session_id: 'wav-old',
    created_at: Date.now() - 61 * DAY,
  })
  await loadPageModules(page)
  await page.evaluate(() => pageModules.saveLocalBackup(new Blob(['theirs']), 'wav-theirs', [], 'another-user'))
  await record(page, 'wav-cut', readFileSync(wavOf('completed-wav-finished')))
  await app.kill()

  for (const _ of ['first', 'second']) {
    const { app, page } = await launchApp(computer)
    await page.getByRole('button', { name: '4 to recover' }).waitFor(SLOW)
    expect(existsSync(wavOf('completed-wav-listed'))).toBe(false)
    await app.quit()
  }
  const { app: last, page: before } = await launchApp(computer)
  await before.getByRole('button', { name: '4 to recover' }).click()
  await before.getByText('1 recording looks like a test').waitFor()
  const listed = (await rows(before).allInnerTexts()).map((text) => /wav-\w+/.exec(text)?.[0])
  expect(listed.sort()).toEqual(['wav-clip', 'wav-cut', 'wav-finished', 'wav-old'])

  const jobs = await watchJobs(before)
  await rows(before).filter({ hasText: 'wav-cut' }).getByRole('button', { name: 'Recover' }).click()
  await jobs.waitFor('the start of the job', ({ type }) => type === 'started')
  const crashed = before.waitForEvent('crash')
  ;(await before.context().newCDPSession(before)).send('Page.crash').catch(() => {})
  await crashed
  const recordings = () => listAllForUser(db, asUserId(account.id))
  expect(existsSync(wavOf('active-wav-cut')) || recordings().length === 1).toBe(true)

  const after = await last.reconnect()
  await after.getByRole('button', { name: /to recover/ }).click()
  // Home has a list too, and stays until this page is loaded.
  await expectAt(after, '/recover', 'Recover recordings')
  await after.getByRole('button', { name: '3 to recover' }).waitFor(SLOW)
  await expect.poll(() => rows(after).count()).toBe(3)
  expect(recordings()).toMatchObject([{ staging_audio_path: expect.any(String) }])
  const files = ['active-wav-cut', 'completed-wav-finished', 'completed-wav-old', 'active-wav-clip']
  expect(files.map((name) => existsSync(wavOf(name)))).toEqual([false, true, true, true])

  const stored = await after.evaluate(() => desktopAPI.audio.scanOrphans())
  const clipPath = stored.find(({ sessionId }) => sessionId === 'wav-clip')?.filePath ?? ''
  await last.quit()
  const options = { surface: 'pick-file', ...READY_MODELS, cloudSyncOptedOut: false }
  const waiting = {
    job_id: 'j',
    user_id: asUserId(account.id),
    source_panel: 'screen-recording',
    display_name: null,
  } as const
  insertTranscribeJob(db, { ...waiting, audio_path: clipPath, opts: JSON.stringify(options) })
  // It goes on by itself, and its file goes although nobody opens a page that lists it.
  const { page: home } = await launchApp(computer)
  await home.getByRole('button', { name: '2 to recover' }).waitFor(SLOW)
  await expect.poll(() => [recordings().length, existsSync(wavOf('active-wav-clip'))], SLOW).toEqual([2, false])
})
