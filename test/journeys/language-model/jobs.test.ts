/*
 * Follows the jobs of the language model through the running application: answers in pieces,
 * cancelling, a killed worker, a killed application, a live session that goes first, and a
 * transcript larger than the context. Jobs are started through the page, and their rows and
 * results are read through a separate database connection. Tests that interrupt a job in progress
 * use the slow model and wait for its first progress event, so the listener has to be in place
 * before the job starts.
 */
import { dirname, join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { getLlmJob } from '@main/database/local/llm-queue'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { type Db, selectValues } from '@main/database/statements'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import { asStagingId, asUserId } from '@shared/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { MODEL_ANSWER, testModels } from '@test/fixtures/engines'
import { isRunning } from '@test/fixtures/is-running'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { writeModelsSource } from '@test/fixtures/models-source'
import { READY_MODELS } from '@test/fixtures/ready-models'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import type { RunningApp } from '../support/running-app'
import { launchReady } from '../support/transcription-steps'

const ANSWERS = 'qwen3.5-2b-ud-q2-k-xl'
const SLOW = 'qwen3.5-4b-ud-q4-k-xl'
const ID = asStagingId('interview')

/** The application with downloaded language models and one recording, and the test's own connection to its database. */
async function launchWithModels(modelIds: string[], segments: TranscriptSegment[]) {
  let db!: Db
  const launched = await launchSignedIn({
    prepare({ cloud, account, userDataDir }) {
      // The slow test model is offered under the id SLOW, which gives the tests time to interrupt
      // a job while it is being worked on.
      writeModelsSource(cloud.modelsSource, { [SLOW]: testModels.slow })
      db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      onTestFinished(() => void db.close())
      writeSetting(db, 'qwen3_context_size', '16384')
      writeSetting(db, 'cpu_threads_auto', 'false')
      writeSetting(db, 'cpu_threads_manual', '1')
      addLocalRecording(db, userDataDir, account.id, { clientStagingId: ID, segments }, { sync_scope: 'local' })
    },
  })
  await launched.page.evaluate(async (ids) => {
    await desktopAPI.offline.models.refreshManifest()
    // One download after the other, so the models are ready when the function returns.
    for (const modelId of ids) await desktopAPI.offline.models.startDownload({ modelId })
  }, modelIds)
  // The transcript is the text of the segments, one per line, for tests that hand it to `llmRun`
  // themselves.
  return { ...launched, db, transcript: segments.map(({ text }) => text).join('\n') }
}

/**
 * Serves to kill the worker from outside, and to see whether it is gone or was replaced.
 */
const workerPids = (app: RunningApp) => app.childPids(/llm\.worker/)

/** Resolves when the model has begun to work on a job. */
function generationStarts(page: Page): Promise<void> {
  return page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        desktopAPI.offline.transcribe.onLlmQueueEvent(({ type }) => type === 'generation-progress' && resolve())
      }),
  )
}

/**
 * One rerun writes both the summary and the chapters. The result holds the two completions in that
 * order, whichever comes first, and both listeners are set before the rerun so that neither event
 * is lost.
 */
function rewriteSummary(page: Page) {
  return page.evaluate(async (id) => {
    const { hub, chapters } = desktopAPI.offline
    const ends = [hub.onAutoEnhanceComplete, chapters.onComplete].map((on) => new Promise((resolve) => on(resolve)))
    await hub.rerunAutoEnrich(id)
    return Promise.all(ends)
  }, ID)
}

test('a page gets the answer of the model, piece by piece, also after its worker was killed', async () => {
  const { app, page, transcript } = await launchWithModels([ANSWERS, SLOW], meetingSegments(200))
  // Returns the reply together with the chunks joined in the order of their arrival. The listener
  // is removed when the run ends, also when it throws, so it does not collect the chunks of a
  // later run.
  const run = (llmModelId: string, prompt: string) =>
    page.evaluate(
      async (job) => {
        let streamed = ''
        const stop = desktopAPI.offline.transcribe.onLlmChunk(({ chunk }) => {
          streamed += chunk
        })
        const reply = await desktopAPI.offline.transcribe.llmRun({ ...job, op: 'complete' }).finally(stop)
        return { ...reply, streamed }
      },
      { llmModelId, prompt },
    )

  expect(await run(ANSWERS, 'Hello')).toMatchObject({ ok: true, text: MODEL_ANSWER, streamed: MODEL_ANSWER })

  const probes = await page.evaluate(async (llmModelId) => {
    const { llmTest, llmQueuePaused, llmCancel } = desktopAPI.offline.transcribe
    // The calls run one after the other, so the queue is asked about its pause when both tries are
    // over. Cancelling an unknown job gives false and no error.
    return [await llmTest(llmModelId), await llmTest('absent'), await llmQueuePaused(), await llmCancel('unknown-job')]
  }, ANSWERS)
  expect(probes).toMatchObject([
    { ok: true, text: MODEL_ANSWER },
    { ok: false, error: 'model_not_ready' },
    { paused: false, reason: null, cpuRouted: false },
    false,
  ])
  const cancelled = await page.evaluate(async (llmModelId) => {
    const { llmTest, llmCancel } = desktopAPI.offline.transcribe
    // Both calls go out without waiting for each other, so the cancel meets a job that has just
    // been handed in. The reply of the job comes first in the result, then true for the cancel.
    return Promise.all([llmTest(llmModelId, 'test-job'), llmCancel({ jobId: 'test-job' })])
  }, SLOW)
  expect(cancelled).toMatchObject([{ ok: false, error: 'cancelled' }, true])

  // Not awaited yet: the listener is sent to the page ahead of the job, and awaiting it here would
  // wait for a job that has not been started.
  const started = generationStarts(page)
  const doomed = run(SLOW, transcript)
  await started
  // If no worker is found, the pid is NaN, which `process.kill` rejects with an error instead of
  // signalling some other process.
  const [worker = Number.NaN] = workerPids(app)
  process.kill(worker, 'SIGKILL')
  expect(await doomed).toMatchObject({ ok: false, error: expect.stringContaining('llm-worker exited with code') })

  expect(await run(SLOW, 'Hello')).toMatchObject({ ok: true, text: MODEL_ANSWER })
  // Exactly one worker, with another pid: a new one was started for the next job.
  expect(workerPids(app)).toEqual([expect.toSatisfy((pid) => pid !== worker)])
})

test('a kill in the middle of a summary leaves no job running and no recording unfinished', async () => {
  const { app, page, db, account, computer } = await launchWithModels([SLOW], meetingSegments(150))
  const states = (table: string) => selectValues(db, `SELECT state FROM ${table}`)
  parkRowForRetranscribe(db, asUserId(account.id), ID)
  const started = generationStarts(page)
  await page.evaluate((id) => desktopAPI.offline.hub.rerunAutoEnrich(id), ID)
  await started
  // Noted before the kill, because the pids are looked up through the application that is about to
  // end.
  const workers = workerPids(app)
  await app.kill()
  // The kill leaves both rows as they were in the middle of the work. This is the state that the
  // next start has to clear up.
  expect([states('offline_llm_queue'), states('offline_pending_sync')]).toEqual([['in_flight'], ['enriching']])
  // The kill is aimed at the application, and its workers have to end as well before it is started
  // again.
  await waitUntil('the end of the worker', () => !workers.some(isRunning))

  const { page: again } = await launchApp(computer)
  await again.locator('[data-user-menu]').waitFor()
  await expect.poll(() => states('offline_pending_sync')).toEqual(['synced'])
  // The interrupted job is given up as failed, while the recording is released as 'synced' and can
  // still be read.
  expect(states('offline_llm_queue')).toEqual(['failed'])
  expect(await again.evaluate((id) => desktopAPI.offline.queue.readStagingJson(id), ID)).toMatchObject({ ok: true })
})

test('a meeting on this computer goes first, and the summary that it interrupted is written after it', async () => {
  const { app, page, db, account } = await launchReady({ models: { llm: testModels.slow, embedding: null } })
  const recording = { clientStagingId: ID, segments: meetingSegments(60) }
  // `db.name` is the path of the database file, so its folder is the data folder of the
  // application.
  addLocalRecording(db, dirname(db.name), account.id, recording, { sync_scope: 'local' })
  writeSetting(db, 'qwen3_context_size', '16384')
  const started = generationStarts(page)
  await page.evaluate((id) => desktopAPI.offline.hub.rerunAutoEnrich(id), ID)
  await started
  // The id is kept to follow the same row through the interruption: in flight, pending again,
  // complete.
  const [jobId = ''] = selectValues<string>(db, "SELECT id FROM offline_llm_queue WHERE state = 'in_flight'")

  const live = { sessionId: 'live-1', sttModelId: READY_MODELS.sttModelId, language: 'auto' }
  expect(await page.evaluate((request) => desktopAPI.offline.streaming.start(request), live)).toMatchObject({
    ok: true,
  })
  expect(await page.evaluate(() => desktopAPI.offline.transcribe.llmQueuePaused())).toMatchObject({ paused: true })
  // The live session does more than pause the queue: the worker process has ended too.
  expect(workerPids(app)).toEqual([])
  // The interrupted try has been counted already, so the second one ends with a count of 2.
  expect(getLlmJob(db, jobId)).toMatchObject({ state: 'pending', attempt_count: 1 })

  await page.evaluate(({ sessionId }) => desktopAPI.offline.streaming.stop({ sessionId }), live)
  // Up to five minutes, since the slow model has to take up the job a second time.
  await waitUntil('the summary', () => getLocalEnrichment(db, ID)?.oneLinerSummary, 300_000)
  expect(getLlmJob(db, jobId)).toMatchObject({ state: 'complete', attempt_count: 2 })
})

test('a transcript that is too long for the context is summarised whole, and shortened for a question', async () => {
  // Segments of one second each, from 0 to 1 up to 1499 to 1500, so the single chapter expected
  // below spans 0 to 1500.
  const segments = Array.from({ length: 1500 }, (_, start) => ({ start, end: start + 1, text: 'And we send it.' }))
  const { app, page, db, transcript } = await launchWithModels([ANSWERS], segments)

  expect(await rewriteSummary(page)).toMatchObject([{ ok: true }, { ok: true, count: 1 }])
  // More prompt tokens than the context holds and none dropped: the text was worked through in
  // several parts, which the log confirms below.
  expect(getLocalEnrichment(db, ID)).toMatchObject({
    oneLinerSummary: 'The team will send the budget on Monday and finish the contract next month.',
    contextUsage: {
      contextTokens: 16_384,
      droppedTokens: 0,
      promptTokens: expect.toSatisfy((count) => count > 16_384),
    },
  })
  expect(readLocalChaptersForReader(db, ID)).toMatchObject([{ start: 0, end: 1500 }])
  expect(app.log).toMatch(/tokens in \d+ parts/)
  // Has to be checked before the question is asked, because the question does write this line to
  // the log.
  expect(app.log).not.toContain('does not fit the context')

  const question = {
    llmModelId: ANSWERS,
    op: 'ask',
    transcript,
    question: 'Who sends it?',
    jobId: 'long-question',
  } as const
  const reply = await page.evaluate((job) => desktopAPI.offline.transcribe.llmRun(job), question)
  expect(reply).toMatchObject({ ok: true, text: MODEL_ANSWER })
  // A question is not split into parts: what does not fit is left out, and the row of the job
  // records how many tokens that were.
  expect(getLlmJob(db, 'long-question')?.dropped_tokens).toBeGreaterThan(0)
  expect(app.log).toContain('does not fit the context')
})
