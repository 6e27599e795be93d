/*
 * Follows one sound file from an offline transcription to the cloud and back to playback. The file
 * is transcribed while the cloud is stopped, and its row waits as pending. The first upload is
 * carried out but not answered, and the application is killed, so the restart has to repeat it
 * without making a second transcript. Afterwards the stored sound is compared with the source, and
 * the list must open the cloud's transcript while the sound still comes from this computer.
 */
import { createHash } from 'node:crypto'
import { copyFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeSetting } from '@main/database/settings'
import { listAllForUser } from '@main/database/sync/pending-sync'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { asUserId } from '@shared/ids'
import { speech, testModels } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

const SLOWLY = { timeout: 60_000 }

/**
 * Comparing digests keeps a mismatch readable, where comparing two whole sound files would print
 * their bytes.
 */
const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

async function playsFromHere(page: Page, transcriptId: string) {
  return page.evaluate((id) => desktopAPI.transcript.hasLocalAudio(id), transcriptId)
}

test('what was transcribed offline goes to the cloud once, past a kill, and still plays from this computer', async () => {
  // The copy is named after what the test expects: `harbour.wav` becomes the transcript 'harbour'
  // in the cloud.
  const source = join(temporaryFolder(), 'harbour.wav')
  copyFileSync(speech.people.path, source)
  const { app, page, db, cloud, account, computer } = await launchReady({ models: { speech: testModels.whisperNotes } })
  // Set before the transcription, because the new row is expected to take this level as its own.
  writeSetting(db, 'offline_default_sync_level', 'everything')
  const rows = () => listAllForUser(db, asUserId(account.id))
  // Watching starts before the job does, so its ending cannot slip by.
  const jobs = await watchJobs(page)
  await page.locator('[data-nav=all]').click()

  // With the cloud down, the finished transcription can do no more than wait on this computer.
  await cloud.stop()
  await transcribeFile(page, source, { cloudSyncOptedOut: false, language: 'en' })
  expect(await jobs.ending()).toMatchObject({ type: 'completed' })
  await expect.poll(rows, SLOWLY).toMatchObject([{ state: 'pending', sync_scope: 'everything' }])
  // The recording must open while it exists only here. The page stays on it when the upload
  // begins.
  await page.locator('[data-recording-list] a').click()
  await page.getByRole('tab', { name: 'Transcript' }).waitFor()

  await cloud.start()
  // The cloud stores the recording but the answer is lost, so the row is still there after the
  // kill and the upload is repeated.
  cloud.fail({ kind: 'hang', path: '/recover-offline', afterWork: true })
  await expect.poll(() => cloud.requestsTo('/recover-offline'), SLOWLY).toHaveLength(1)
  await app.kill()
  cloud.clearFaults()
  const restarted = await launchApp(computer)
  // An empty table means that the repeated upload was answered and nothing is left to send.
  await expect.poll(rows, SLOWLY).toEqual([])

  const { transcripts } = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body
  // The lengths must match as well, so a second transcript from the repeated upload would fail
  // here.
  expect(transcripts).toMatchObject([{ fileName: 'harbour', syncScope: 'everything' }])
  const [{ id = '', mediaId = '' } = {}] = transcripts
  const media = (await cloud.call<Media>(account, 'GET', `/media/${mediaId}`)).body
  // The cloud must hold the very bytes of the source, not a converted or shortened copy.
  expect(hashOf(await (await fetch(media.downloadUrl ?? '')).bytes())).toBe(hashOf(readFileSync(source)))

  await restarted.page.locator('[data-nav=all]').click()
  // A locator is evaluated anew at each use, so the poll below sees the list as it changes from
  // the local entry to the cloud's.
  const listed = restarted.page.locator('[data-recording-list] a')
  // The page may still show what it read before the repeated upload was answered.
  await expect
    .poll(() => listed.evaluateAll((links) => links.map((link) => link.getAttribute('href'))))
    .toEqual([`#/transcripts/${id}`])
  await listed.getByText('harbour').click()
  await restarted.page.getByRole('button', { name: 'Play', exact: true }).click()
  // The button turns into "Pause" once playback has begun.
  await restarted.page.getByRole('button', { name: 'Pause', exact: true }).waitFor()
  // Asked with the cloud's id, which the file did not have when it was recorded. The computer must
  // have kept the link between the two.
  expect(await playsFromHere(restarted.page, id)).toMatchObject({ hasLocal: true })
})
