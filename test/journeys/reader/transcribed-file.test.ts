/*
 * Follows one audio file from transcription and translation, through the wait for the cloud, to
 * its final deletion. The database row leads to the staging JSON, whose first original and
 * translated texts serve twice: to find the transcript on the page, and later to search the user's
 * folder for remains. The cloud has to refuse the upload from the start, because the middle of the
 * test needs a recording that is still waiting. The deletion comes only after that refusal has
 * been seen.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { asUserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { speech, testModels } from '@test/fixtures/engines'
import { filesHolding } from '@test/fixtures/files-holding'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

test('a transcribed file is translated, is listed as waiting to sync, and leaves nothing when it is deleted', async () => {
  // The odd name is one of the words searched for at the end, so that a leftover of the file name
  // is noticed too.
  const source = join(temporaryFolder(), 'zeppelin-talk.wav')
  copyFileSync(speech.meeting.path, source)
  const { app, page, db, cloud, account } = await launchReady({
    models: { speech: testModels.whisperNotes, embedding: null },
  })
  // As good as a cloud that is busy: the recording keeps waiting.
  cloud.fail({ kind: 'status', status: 401, path: '/recover-offline' })
  // Watching starts before the job does, so its ending cannot be missed.
  const jobs = await watchJobs(page)
  await page.locator('[data-nav=all]').click()
  await transcribeFile(page, source, { cloudSyncOptedOut: false, language: 'en', translateTo: 'French' })
  expect(await jobs.ending()).toMatchObject({ type: 'completed' })

  const [row] = listAllForUser(db, asUserId(account.id))
  expect(row).toMatchObject({ translated_to: 'fr' })
  const file: StagingTranscript = JSON.parse(readFileSync(row?.staging_json_path ?? '', 'utf8'))
  // A missing text becomes an empty string here, which the next check refuses.
  const [said = '', translated = ''] = [file.segments[0]?.text, file.translatedSegments?.[0]?.text]
  // Fails if the translation is empty or merely repeats the original.
  expect(['', said]).not.toContain(translated)

  const listed = page.locator('[data-row-title]')
  await page.locator('[data-recording-list]').getByText('On its way to the cloud').waitFor()
  await page.getByText('Online, 1 to sync').waitFor()
  await page.getByText('1 waiting').waitFor()

  await listed.click()
  await page.getByRole('tab', { name: 'Transcript' }).click()
  const transcript = page.getByRole('article', { name: 'Transcript' })
  await transcript.getByText(said).first().waitFor()
  await transcript.getByRole('tab', { name: 'French' }).click()
  await transcript.getByText(translated).first().waitFor()
  await page.goBack()

  // Nobody can delete a recording at the moment at which it is sent.
  await expect.poll(() => cloud.requestsTo('/recover-offline')[0]?.status).toBe(401)
  const traces = () => [said, translated, 'zeppelin'].flatMap((words) => filesHolding(app.userDataDir, words))
  // Proves that the search finds something while the recording exists. Without it, the empty
  // result at the end would mean nothing.
  expect(traces()).not.toEqual([])
  await listed.press('Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Move to trash' }).click()
  await listed.waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'Trash' }).click()
  await page.getByRole('button', { name: /^Delete .* forever$/ }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete forever' }).click()
  await page.getByText('The trash is empty').waitFor()
  // Needs the exact match, as “Online, 1 to sync” also contains this word.
  await page.getByText('Online', { exact: true }).waitFor()
  expect(readdirSync(join(app.userDataDir, 'offline-staging'))).toEqual([])
  // The user's own file lies outside the application's folder and must survive the deletion.
  expect(existsSync(source)).toBe(true)
  await expect.poll(traces).toEqual([])
})
