import { selectValues } from '@main/database/statements'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { asUserId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import { speech, testModels } from '@test/fixtures/engines'
import { filesHolding } from '@test/fixtures/files-holding'
import { isRunning } from '@test/fixtures/is-running'
import { listTemporaryFiles, SAMPLE_CLIP } from '@test/fixtures/transcription-jobs'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import type { RunningApp } from '../support/running-app'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

const models = { speech: testModels.whisperNotes, llm: testModels.slow }
const SENTENCE = 'Are there any questions'

/** Holds the application at a stage, by pausing the engine that works on it. Returns its process id. */
async function pauseEngine(app: RunningApp, command: RegExp): Promise<number> {
  const pid = await waitUntil(`${command}`, () => app.childPids(command)[0], 90_000)
  process.kill(pid, 'SIGSTOP')
  onTestFinished(() => void (isRunning(pid) && process.kill(pid, 'SIGKILL')))
  return pid
}

/** The decode itself: the short runs before it may be over before they can be paused. */
const DECODER = /whisper-cli.*whisper-small/

test('kill -9 during recognition and during the summary loses no transcript and leaves nothing behind', async () => {
  const { app, page, db, computer, account } = await launchReady({ models })
  const statuses = () => selectValues(db, 'SELECT status FROM offline_transcribe_queue ORDER BY enqueued_at')
  await transcribeFile(page, speech.longMeeting.path)
  await transcribeFile(page, SAMPLE_CLIP)
  const engines = [await pauseEngine(app, DECODER), ...app.childPids(/sherpa\.worker/)]
  await app.kill()

  const second = await launchApp(computer)
  const [model] = await Promise.all([
    pauseEngine(second.app, /llm\.worker/),
    second.page.getByText('Quorvel closed before this was finished.').waitFor({ timeout: 90_000 }),
  ])
  await waitUntil('the end of the engines', () => !engines.some(isRunning))
  expect(statuses()).toEqual(['failed', 'running'])
  await second.app.kill()
  if (isRunning(model)) process.kill(model, 'SIGCONT')
  await waitUntil('the end of the language model', () => !isRunning(model))

  const third = await launchApp(computer)
  await third.page.locator('[data-user-menu]').waitFor()
  expect(statuses()).toEqual(['failed', 'completed'])
  expect(listAllForUser(db, asUserId(account.id))).toMatchObject([
    { state: 'pending', staging_audio_path: expect.any(String) },
  ])
  expect(filesHolding(app.userDataDir, SENTENCE)).toContainEqual(expect.stringMatching(/^offline-staging.*\.json$/))
  await expect.poll(() => listTemporaryFiles(app.userDataDir)).toEqual([])
}, 240_000)

test('the activity centre cancels a waiting file and the work list the running one, whose engine ends', async () => {
  const { app, page } = await launchReady({ models })
  const jobs = await watchJobs(page)
  await transcribeFile(page, speech.longMeeting.path)
  const waiting = await transcribeFile(page, SAMPLE_CLIP)
  const engine = await pauseEngine(app, DECODER)

  await page.locator('[data-activity-summary]').click()
  const row = page.locator(`[data-activity^="transcription:${waiting.ok && waiting.jobId}"]`)
  await row.getByRole('button', { name: 'Cancel', exact: true }).click()
  expect(await jobs.ending()).toMatchObject({ type: 'cancelled', displayName: 'sample-en.wav' })
  await page.keyboard.press('Escape')

  await page.locator('[data-local-mode-status]').click()
  await page.getByRole('button', { name: /^Cancel.*Transcri/ }).click()
  await jobs.waitFor(
    'the cancel',
    ({ type, displayName }) => type === 'cancelled' && displayName === 'long-meeting.wav',
  )
  await expect.poll(() => [isRunning(engine), listTemporaryFiles(app.userDataDir)]).toEqual([false, []])
})

test("somebody who signs in during another person's summary learns nothing of the recording", async () => {
  const { app, page, db, cloud, account } = await launchReady({ models })
  const other = await cloud.createAccount({ name: 'Jonas Weber' })
  const queued = await transcribeFile(page, SAMPLE_CLIP)
  const model = await pauseEngine(app, /llm\.worker/)
  const [{ client_staging_id: id } = expect.unreachable()] = listAllForUser(db, asUserId(account.id))
  const [summaryJobId = ''] = selectValues<string>(db, 'SELECT id FROM offline_llm_queue')
  await signOut(page)
  await signIn(page, other)

  const pushes = await page.evaluateHandle(() => {
    const { hub, transcribe, chapters, queue } = desktopAPI.offline
    const heard: unknown[] = []
    const ofWork = [hub.onJobUpdate, hub.onAutoEnhanceComplete, transcribe.onLlmChunk, transcribe.onLlmQueueEvent]
    for (const on of [...ofWork, chapters.onComplete, queue.onTranscriptChanged]) on((event) => heard.push(event))
    return heard
  })
  const ids = { id, summaryJobId, jobId: queued.ok ? queued.jobId : '', path: SAMPLE_CLIP }
  const replies = await page.evaluate(
    async ({ id, summaryJobId, jobId, path, address }) => {
      const { hub, queue, localWork, transcribe } = desktopAPI.offline
      const refused = [
        hub.cancelQueuedJob(jobId),
        hub.rerunAutoEnrich(id),
        queue.readStagingJson(id),
        queue.getAudioPath(id),
        queue.renameLocalRow(id, 'Mine'),
        queue.trashLocalRow(id),
        queue.deleteLocalRow(id),
        fetch(address),
      ]
      return {
        allowed: (await Promise.all(refused)).filter(({ ok }) => ok),
        cancelledSummary: await transcribe.llmCancel(summaryJobId),
        savedJob: await hub.savedJobForRecording(path),
        listed: [...(await queue.list()), ...(await localWork.snapshot()).jobs, ...(await queue.listLocalOnly())],
      }
    },
    { ...ids, address: mediaAddress({ kind: 'staging', stagingId: id }) },
  )
  expect(replies).toEqual({ allowed: [], cancelledSummary: false, savedJob: null, listed: [] })

  process.kill(model, 'SIGCONT')
  await waitUntil('the end of the job', () => listAllForUser(db, asUserId(account.id))[0]?.state === 'pending', 90_000)
  await signOut(page)
  expect(await pushes.jsonValue()).toEqual([])

  await signIn(page, account)
  const detail = await page.evaluate((id) => desktopAPI.offline.queue.readStagingJson(id), id)
  expect(detail).toMatchObject({ ok: true, oneLinerSummary: expect.stringContaining('The team will send') })
  await page.evaluate((id) => desktopAPI.offline.queue.deleteLocalRow(id), id)
  await expect.poll(() => filesHolding(app.userDataDir, SENTENCE)).toEqual([])
}, 240_000)
