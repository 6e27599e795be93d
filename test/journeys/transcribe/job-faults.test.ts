/*
 * Stops transcription at chosen moments and checks what survives and who may see it. `pauseEngine`
 * freezes the process that does the current step, so the application stands still in that step
 * while a test kills it, cancels or changes the account. The first test goes through three
 * launches on the same computer and follows the queue and the saved recording across them. The
 * second keeps a summary unfinished while somebody else signs in, calls the application with real
 * ids of the first person, and then lets the summary end.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { markJobStoring } from '@main/database/local/transcribe-queue'
import { selectValues } from '@main/database/statements'
import { listAllForUser, markLocalRowTrashed } from '@main/database/sync/pending-sync'
import { statSource } from '@main/offline/jobs/hub/store-media'
import { asStagingId, asUserId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import { speech, testModels } from '@test/fixtures/engines'
import { filesHolding } from '@test/fixtures/files-holding'
import { isRunning } from '@test/fixtures/is-running'
import { addSyncRow } from '@test/fixtures/local-recording'
import { READY_MODELS } from '@test/fixtures/ready-models'
import { listTemporaryFiles, SAMPLE_CLIP } from '@test/fixtures/transcription-jobs'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import type { RunningApp } from '../support/running-app'
import { launchReady, transcribeFile, watchJobs } from '../support/transcription-steps'

const models = { speech: testModels.whisperNotes, llm: testModels.slow }
/**
 * Serves as the trace of a transcript: searching the files for it shows whether the text is still
 * stored or gone.
 */
const SENTENCE = 'Are there any questions'

/** Holds the application at a stage, by pausing the engine that works on it. Returns its process id. */
async function pauseEngine(app: RunningApp, command: RegExp): Promise<number> {
  const pid = await waitUntil(`${command}`, () => app.childPids(command)[0], 90_000)
  // A process cannot catch or ignore SIGSTOP, so it stays in its step until it is continued or
  // killed.
  process.kill(pid, 'SIGSTOP')
  // A frozen process would outlive the test. SIGKILL ends it even while stopped, and the check
  // avoids signalling one that is gone.
  onTestFinished(() => void (isRunning(pid) && process.kill(pid, 'SIGKILL')))
  return pid
}

/** The decode itself: the short runs before it may be over before they can be paused. */
const DECODER = /whisper-cli.*whisper-small/

test('kill -9 during recognition and during the summary loses no transcript and leaves nothing behind', async () => {
  const { app, page, db, computer, account } = await launchReady({ models })
  // Ordered by the time of queueing, so the long meeting comes first and the sample second.
  const statuses = () => selectValues(db, 'SELECT status FROM offline_transcribe_queue ORDER BY enqueued_at')
  await transcribeFile(page, speech.longMeeting.path)
  const queued = await transcribeFile(page, SAMPLE_CLIP)
  // The speaker workers that run at this moment are noted too, so that their end can be checked
  // after the restart.
  const engines = [await pauseEngine(app, DECODER), ...app.childPids(/sherpa\.worker/)]
  await app.kill()

  const second = await launchApp(computer)
  // Both are awaited together: the new launch reports the interrupted meeting as failed and takes
  // the waiting sample as far as its summary.
  const [model] = await Promise.all([
    pauseEngine(second.app, /llm\.worker/),
    second.page.getByText('Quorvel closed before this was finished.').waitFor({ timeout: 90_000 }),
  ])
  // Children do not end with a killed parent, and a frozen one cannot notice that it is gone, so
  // the leftovers have to be cleared away.
  await waitUntil('the end of the engines', () => !engines.some(isRunning))
  expect(statuses()).toEqual(['failed', 'running'])
  await second.app.kill()
  // The model has to run again before it can notice that its application has gone.
  if (isRunning(model)) process.kill(model, 'SIGCONT')
  await waitUntil('the end of the language model', () => !isRunning(model))

  // No test can time a kill for the short copy of the media, so what that would leave is made here.
  const [saved = expect.unreachable()] = listAllForUser(db, asUserId(account.id))
  const media = saved.staging_audio_path ?? ''
  rmSync(media)
  // Sets the job back to storing, with the version of its source, while the media file is missing.
  // This is the state of a kill in the middle of the copy.
  markJobStoring(db, queued.ok ? queued.jobId : '', saved.client_staging_id, (await statSource(SAMPLE_CLIP)).version)

  const third = await launchApp(computer)
  await third.page.locator('[data-user-menu]').waitFor()
  // Read once without polling, so both jobs must be settled by the time the user menu shows.
  expect(statuses()).toEqual(['failed', 'completed'])
  const rows = () => listAllForUser(db, asUserId(account.id))
  // The array must match in length as well, so the sample has exactly one row and the failed
  // meeting none.
  await expect
    .poll(rows, { timeout: 90_000 })
    .toMatchObject([{ state: 'synced', staging_audio_path: expect.any(String) }])
  // The summary was cut off by the second kill, so its presence shows that it was taken up again.
  expect(JSON.parse(readFileSync(saved.staging_json_path, 'utf8'))).toHaveProperty('aiSummary.content')
  expect(filesHolding(app.userDataDir, SENTENCE)).toContainEqual(expect.stringMatching(/^offline-staging.*\.json$/))
  await waitUntil('the media', () => existsSync(media))
  await expect.poll(() => listTemporaryFiles(app.userDataDir)).toEqual([])
})

test('a waiting and a running file can be cancelled, and what is worked on stays unknown to the next person', async () => {
  const { app, page, db, cloud, account } = await launchReady({ models })
  const jobs = await watchJobs(page)
  await transcribeFile(page, speech.longMeeting.path)
  const second = await transcribeFile(page, SAMPLE_CLIP)
  // With the meeting frozen in recognition, the sample is sure to be still waiting when it is
  // cancelled.
  const engine = await pauseEngine(app, DECODER)

  await page.locator('[data-activity-summary]').click()
  // Only the beginning of the attribute is compared, so whatever follows the job id does not
  // matter.
  const activity = page.locator(`[data-activity^="transcription:${second.ok && second.jobId}"]`)
  await activity.getByRole('button', { name: 'Cancel', exact: true }).click()
  expect(await jobs.ending()).toMatchObject({ type: 'cancelled', displayName: 'sample-en.wav' })
  await page.keyboard.press('Escape')

  await page.locator('[data-local-mode-status]').click()
  await page.getByRole('button', { name: /^Cancel.*long-meeting/ }).click()
  await jobs.waitFor(
    'the cancel',
    ({ type, displayName }) => type === 'cancelled' && displayName === 'long-meeting.wav',
  )
  // The engine is still frozen, so the cancel has to end it from outside and clear its files.
  await expect.poll(() => [isRunning(engine), listTemporaryFiles(app.userDataDir)]).toEqual([false, []])

  // Somebody who signs in during another person's summary learns nothing of the recording.
  const other = await cloud.createAccount({ name: 'Jonas Weber' })
  const queued = await transcribeFile(page, SAMPLE_CLIP)
  const model = await pauseEngine(app, /llm\.worker/)
  // The transcript is already saved while its summary is held, so there is something to keep from
  // the next person.
  const [row = expect.unreachable()] = listAllForUser(db, asUserId(account.id))
  const { client_staging_id: id, user_id: owner } = row
  const [line = expect.unreachable()] = JSON.parse(readFileSync(row.staging_json_path, 'utf8')).segments
  const trashedId = asStagingId('trashed')
  // Gives the calls to restore and to delete forever a row that is really in the trash.
  addSyncRow(db, owner, trashedId)
  markLocalRowTrashed(db, owner, trashedId)
  // This source file only fills a place in the queue behind the held summary.
  const waiting = await transcribeFile(page, import.meta.filename)
  const { spoolId } = await page.evaluate(() => desktopAPI.offline.hub.cloudSpoolBegin())
  const [summaryJobId = ''] = selectValues<string>(db, 'SELECT id FROM offline_llm_queue')
  await signOut(page)
  await signIn(page, other)

  // The listeners start after the second person has signed in. What they hear stays in an array in
  // the page and is read through this handle, so nothing in between may reload the page.
  const pushes = await page.evaluateHandle(() => {
    const { hub, transcribe, chapters, queue } = desktopAPI.offline
    const heard: unknown[] = []
    const ofWork = [hub.onJobUpdate, hub.onAutoEnhanceComplete, transcribe.onLlmChunk, transcribe.onLlmQueueEvent]
    for (const on of [...ofWork, chapters.onComplete, queue.onTranscriptChanged]) on((event) => heard.push(event))
    return heard
  })
  const [jobId = '', waitingJobId = ''] = [queued, waiting].map((reply) => (reply.ok ? reply.jobId : ''))
  // These come from the first person's work, so a refusal cannot be put down to a made-up id.
  const ids = { id, trashedId, summaryJobId, jobId, waitingJobId, spoolId, sttModelId: READY_MODELS.sttModelId }
  const files = { path: SAMPLE_CLIP, mediaPath: row.staging_audio_path ?? '', line }
  const replies = await page.evaluate(
    async ({
      id,
      trashedId,
      summaryJobId,
      jobId,
      waitingJobId,
      spoolId,
      path,
      mediaPath,
      sttModelId,
      line,
      address,
    }) => {
      const { hub, queue, localWork, transcribe, chapters, enrichment } = desktopAPI.offline
      // Some calls report failure by rejecting. These two turn either outcome into an `ok`, so
      // that one filter can judge all the calls.
      const [allowed, denied] = [() => ({ ok: true }), () => ({ ok: false })]
      const lines = { clientStagingId: id, from: 0, through: 0, check: { first: line, last: line } }
      const refused = [
        hub.cancelQueuedJob(jobId),
        hub.cancelQueuedJob(waitingJobId),
        hub.rerunAutoEnrich(id),
        hub.skipSummary(id),
        hub.writeSummaryWithCloud(id),
        hub.transcribeFile({ audioPath: mediaPath, sttModelId, cloudSyncOptedOut: true }),
        hub.transcribeCloudSpool({ spoolId, sttModelId, cloudSyncOptedOut: true }),
        hub.cloudSpoolAppend(spoolId, new Uint8Array(1)).then(allowed, denied),
        transcribe.start({ audioPath: mediaPath, sttModelId }).then(allowed, denied),
        chapters.generate(id),
        enrichment.get(id),
        queue.setSpeakerName(id, 'A', 'Jonas'),
        queue.setSegmentSpeaker({ ...lines, change: { kind: 'name', name: 'Jonas' } }),
        queue.setLocalActionItem({ clientStagingId: id, key: 'local-0', action: 'Send the budget', done: true }),
        queue.restoreLocalRow(trashedId),
        queue.deleteLocalRowForever(trashedId),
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
        cancelledFiles: await queue.cancelAll(),
        isFinishing: (await chapters.status(id)).finishing,
        outcome: await desktopAPI.offline.sync.getJobOutcome(jobId),
        outcomeOfNoJob: await desktopAPI.offline.sync.getJobOutcome('no-such-job'),
        lists: await Promise.all([queue.listAllForUser(), queue.listTrashedLocal(), queue.listStrandedStaging()]),
        savedJob: await hub.savedJobForRecording(path),
        listed: [...(await queue.list()), ...(await localWork.snapshot()).jobs, ...(await queue.listLocalOnly())],
      }
    },
    { ...ids, ...files, address: mediaAddress({ kind: 'staging', stagingId: id }) },
  )
  expect(replies).toMatchObject({
    allowed: [],
    cancelledSummary: false,
    savedJob: null,
    listed: [],
    isFinishing: false,
  })
  // Each of the three lists has to come back without a single row, and cancelling everything must
  // reach none of the owner's jobs.
  expect(replies).toMatchObject({ cancelledFiles: { cancelled: 0 }, lists: Array(3).fill({ rows: [] }) })
  // A real job of somebody else must get the same answer as an id that does not exist, or the
  // reply would give its existence away.
  expect(replies.outcome).toEqual(replies.outcomeOfNoJob)

  // The summary now ends while the other person is still signed in. Its row waits as `pending` for
  // the owner.
  process.kill(model, 'SIGCONT')
  await waitUntil('the end of the job', () => listAllForUser(db, asUserId(account.id))[0]?.state === 'pending', 90_000)
  await signOut(page)
  // Read only after the job has ended, so events sent at its completion would be in here as well.
  expect(await pushes.jsonValue()).toEqual([])

  await signIn(page, account)
  const detail = await page.evaluate((id) => desktopAPI.offline.queue.readStagingJson(id), id)
  // The owner finds the summary that was finished during the other person's session.
  expect(detail).toMatchObject({ ok: true, oneLinerSummary: expect.stringContaining('The team will send') })
  await page.evaluate((id) => desktopAPI.offline.queue.deleteLocalRow(id), id)
  // Deleting the row must remove the text from every file in the data folder, which also covers
  // copies outside the staging file.
  await expect.poll(() => filesHolding(app.userDataDir, SENTENCE)).toEqual([])
})
