/*
 * Runs the queue against an in-memory database with a worker that the tests hold open. A test
 * enqueues jobs, takes the running one from `nextJob` or `started`, then feeds it tokens and
 * answers or fails it by hand. What follows is checked in the caller's result, in the emitted
 * events and in the rows that `list` and `getStatus` read back. Tests of deadlines and budgets
 * move a fake clock, and the test of a restart builds a second queue over the same database.
 */
import { forgetLocalRecording } from '@main/database/local/forget-recording'
import { dropTextsOfOldLlmJobs, latestSummaryJobFailure } from '@main/database/local/llm-queue'
import { execute } from '@main/database/statements'
import { AppError } from '@shared/errors'
import { asStagingId } from '@shared/ids'
import type { LlmJobPayload } from '@shared/models/llm-job'
import { MINUTE } from '@shared/time/durations'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { desktopOf } from '@test/fixtures/desktop-of'
import { createHeldLlmQueue } from '@test/fixtures/llm-queue'
import { createTestLlmRuntime } from '@test/fixtures/llm-runtime'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runPageJob } from './page-jobs'
import type { OfflineLLMQueue, QueueDeps } from './queue'
import { serveLlmQueue } from './start'

/**
 * Each call makes its own database, so no rows pass from test to test. `deps` replaces single
 * answers of the queue's surroundings, such as the model in memory.
 */
function setUp(deps: Partial<QueueDeps> = {}) {
  const db = memoryDatabase()
  return { db, ...createHeldLlmQueue(db, deps) }
}

function job(payload: Partial<LlmJobPayload> = {}, source = 'test') {
  return { userId: ADA, source, payload: { llmModelId: 'small', op: 'complete', ...payload } as const }
}

/**
 * Call it before `setUp`, so that the queue's timers and its progress clock are fake from the
 * start. The real ones come back even when the test fails.
 */
function useFakeTimers() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
}

test('a job streams, and its row keeps the answer and the context figures', async () => {
  const { queue, nextJob } = setUp()
  const types: string[] = []
  queue.on('job-update', ({ type }) => types.push(type))
  const result = queue.enqueueAndAwait(job())
  const running = await nextJob()
  expect(queue.getStatus(running.jobId)).toMatchObject({ state: 'in_flight', position: 0 })
  const contextUsage = { promptTokens: 9, contextTokens: 8, droppedTokens: 1, truncated: true, backend: 'vulkan' }
  running.onContextUsage(contextUsage)
  running.onToken('Hi')
  // An empty chunk is dropped before it becomes an event, so the list of types below holds one
  // 'progress' for two calls.
  running.onToken('')
  running.answer('Hi')

  expect(await result).toEqual({ ok: true, text: 'Hi', elapsedMs: 5, jobId: running.jobId })
  expect(types).toEqual(['enqueued', 'running', 'progress', 'complete'])
  expect(queue.list(ADA)).toMatchObject([{ state: 'complete', resultText: 'Hi', position: null, contextUsage }])
  expect([queue.list(BEN), queue.activeCount()]).toEqual([[], 0])
})

// The positions given at enqueueing follow priority and age alone. 'third' goes ahead of the
// background job and gets 0, 'fourth' lands behind it at 1, and the job for the loaded model gets
// 4, behind all others. It still runs first, because only the choice of the next job asks which
// model is in memory.
test('jobs run one at a time: the loaded model first, then by priority, then by age, whatever failed before', async () => {
  const { queue, nextJob, started } = setUp({ residentModelId: () => 'loaded' })
  const payloads: Partial<LlmJobPayload>[] = [
    { prompt: 'fifth', priority: 'background' },
    { prompt: 'third' },
    { prompt: 'fourth', priority: 'question' },
    { prompt: 'second', priority: 'summary' },
    { prompt: 'first', priority: 'background', llmModelId: 'loaded' },
  ]
  expect(payloads.map((payload) => queue.enqueue(job(payload)).position)).toEqual([0, 0, 1, 0, 4])
  for (const [index, prompt] of ['first', 'second', 'third', 'fourth', 'fifth'].entries()) {
    const running = await nextJob()
    // The worker has been called once more and no further, so no second job began while one was
    // held.
    expect([running.payload.prompt, started.length]).toEqual([prompt, index + 1])
    running.fail(new Error('boom'))
  }
})

test('a waiting job is cancelled only by its owner, and never runs', async () => {
  const { queue, nextJob } = setUp()
  const { jobId } = queue.enqueue(job({ prompt: 'cancelled' }))
  // Ben doesn't own the job. Ada's first cancel ends it and drops it from the open jobs, so her
  // second finds nothing to cancel.
  expect([BEN, ADA, ADA].map((user) => queue.cancel(jobId, user))).toEqual([false, true, false])
  expect(await queue.enqueueAndAwait({ ...job(), abortSignal: AbortSignal.abort() })).toMatchObject({
    error: 'cancelled',
  })
  queue.enqueue(job({ prompt: 'kept' }))
  expect((await nextJob()).payload.prompt).toBe('kept')
})

const cancel = (queue: OfflineLLMQueue, id: string) => queue.cancel(id, ADA)
const requeue = (queue: OfflineLLMQueue) => queue.requeueRunning('a meeting')

// The error decides the end unless it is an interruption: 'load timed out' fails the job although
// a cancel came first. A requeue or an unloaded model sends the job back to waiting, but a cancel
// wins over both.
test.each([
  { name: 'a cancel', steps: [cancel], state: 'cancelled' },
  { name: 'a cancel, then another error', steps: [cancel], error: new Error('load timed out'), state: 'failed' },
  { name: 'a requeue', steps: [requeue], state: 'pending' },
  { name: 'a requeue and a cancel', steps: [requeue, cancel], state: 'cancelled' },
  { name: 'the unloading of its model', steps: [], error: new AppError('LLM_DISPOSED', 'disposed'), state: 'pending' },
])('after $name a running job is $state', async ({ steps, error, state }) => {
  const { queue, nextJob } = setUp()
  const { jobId } = queue.enqueue(job())
  const running = await nextJob()
  // The queue keeps this array by job id and hands it to the next run, which is how finished parts
  // survive a requeue.
  running.written.push({ text: 'Notes on the first part' })
  // Without the hold a requeued job would be claimed again at once, and the poll could miss its
  // pending state.
  const release = queue.holdClaims()
  for (const step of steps) step(queue, jobId)
  if (error) running.fail(error)
  await expect.poll(() => queue.getStatus(jobId)?.state).toBe(state)

  release()
  if (state !== 'pending') return
  expect(await nextJob()).toMatchObject({ jobId, written: [{ text: 'Notes on the first part' }] })
  expect(queue.getStatus(jobId)).toMatchObject({ attemptCount: 2 })
})

// A meeting pauses the queue itself, while a file transcription is refused by `mayClaim`. Both
// leave the row unclaimed, with no attempt counted, a minute into a deadline of one second.
test.each(['a meeting', 'a file transcription'])('a job outwaits %s, also past its deadline', async (blocker) => {
  useFakeTimers()
  let current: string | null = blocker
  const { queue, started } = setUp({
    isLiveMeetingActive: () => current === 'a meeting',
    mayClaim: async () => current !== 'a file transcription',
  })
  void queue.enqueueAndAwait({ ...job(), pendingTimeoutMs: 1000 })
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(queue.list(ADA)).toMatchObject([{ state: 'pending', attemptCount: 0 }])
  current = null
  // Nobody calls `claimSoon` here, so the job starts only because the queue looks again every five
  // seconds while jobs are open.
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(started).toHaveLength(1)
})

test('pages hear that the model waits for a meeting that records here, also where a graphics card has room for both', async () => {
  const desktop = desktopOf(installFakeShell().openWindow().page)
  let isMeetingRecorded = true
  const settings = { whisper_backend_active: 'vulkan' }
  const llm = createTestLlmRuntime(settings, { isLocalTranscriptionActive: () => true, getModelPath: () => 'small' })
  onTestFinished(serveLlmQueue(setUp().queue, llm, () => isMeetingRecorded))
  const ask = () => desktop.offline.transcribe.llmQueuePaused({ llmModelId: 'small' })

  expect(await ask()).toMatchObject({ paused: true, reason: 'local-transcription-active', cpuRouted: false })
  isMeetingRecorded = false
  expect(await ask()).toMatchObject({ paused: false })
})

test('a deadline fails a job behind a silent one, not behind one that generates', async () => {
  useFakeTimers()
  const { queue, started } = setUp()
  queue.enqueue(job())
  const waiting = queue.enqueueAndAwait({ ...job(), pendingTimeoutMs: MINUTE })
  // Six steps of half a minute make three minutes, three times the deadline, but each token renews
  // the running job's sign of progress. The two silent minutes after the loop then fail the
  // waiting job.
  for (let step = 0; step < 6; step++) {
    await vi.advanceTimersByTimeAsync(MINUTE / 2)
    started[0]?.onToken('word')
  }
  expect(queue.activeCount()).toBe(2)
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect(await waiting).toMatchObject({ ok: false, error: expect.stringContaining('stuck') })
})

test("a page's time budget counts only while the model reads and writes, and anew after a requeue", async () => {
  useFakeTimers()
  const { queue, started } = setUp()
  const reply = runPageJob(queue, ADA, { llmModelId: 'small', op: 'ask', jobId: 'page-job-1', runBudgetMs: MINUTE })
  const loadAndWrite = async () => {
    // Two minutes of loading exceed the budget of one and cost nothing, as the timer starts at the
    // first generation progress. The 0.9 minutes after it stay just inside.
    await vi.advanceTimersByTimeAsync(2 * MINUTE)
    started.at(-1)?.onGenerationProgress({ thoughtTokens: 0, responseTokens: 1, thoughtBudget: 0, elapsedMs: 1 })
    await vi.advanceTimersByTimeAsync(0.9 * MINUTE)
  }
  await loadAndWrite()
  // The hold keeps the job waiting for five minutes after the requeue, which has cleared the
  // timer.
  const release = queue.holdClaims()
  requeue(queue)
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  release()
  await loadAndWrite()
  // The job has generated for 1.8 minutes over two runs and is still alive, so the second run got
  // a full budget. One more minute brings that run to 1.9 and ends it. A job with a budget gets no
  // thought tokens.
  expect(queue.getStatus('page-job-1')).toMatchObject({ state: 'in_flight', payload: { thoughtTokens: 0 } })
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(await reply).toMatchObject({ ok: false, timedOut: true })
})

test("a page's question gets a bounded thought, and its words go when a recording is deleted for good", async () => {
  const { db, queue, nextJob } = setUp()
  const reply = runPageJob(queue, ADA, { llmModelId: 'small', op: 'ask', transcript: 'secret', question: 'secret?' })
  const running = await nextJob()
  running.answer('secret!')
  await reply

  // Another user's deletion leaves the words alone. Ada's own clears them although this job names
  // no recording, and its row stays.
  forgetLocalRecording(db, BEN, asStagingId('other'))
  expect(queue.list(ADA)).toMatchObject([{ resultText: 'secret!', payload: { thoughtTokens: 1024 } }])
  forgetLocalRecording(db, ADA, asStagingId('talk'))
  expect(queue.list(ADA)).toMatchObject([{ state: 'complete' }])
  expect(JSON.stringify(queue.list(ADA))).not.toContain('secret')
})

test("a caller's job id is replaced when it is malformed or taken", () => {
  const { queue } = setUp()
  // Eight characters are the least allowed and 64 the most. The second id is well formed but
  // already has a row.
  const wanted = ['12345678', '12345678', '1234567', 'x'.repeat(65)]
  expect(wanted.map((jobId) => queue.enqueue({ ...job(), jobId }).jobId === jobId)).toEqual([true, false, false, false])
})

test('callers get an end when the table cannot be written or their row is gone', async () => {
  const { db, queue, nextJob } = setUp()
  const [running, deleted] = [queue.enqueueAndAwait(job()), queue.enqueueAndAwait(job())]
  const held = await nextJob()
  // The first job is in flight by now, so this removes only the second one's row. From the next
  // line on every write fails: the answer still reaches its caller, the job without a row ends as
  // cancelled, and a new job can't be inserted.
  execute(db, "DELETE FROM offline_llm_queue WHERE state = 'pending'")
  db.pragma('query_only = ON')
  held.answer('Kept')
  expect(await Promise.all([running, deleted, queue.enqueueAndAwait(job())])).toMatchObject([
    { ok: true, text: 'Kept' },
    { ok: false, error: 'cancelled' },
    { ok: false, error: expect.stringContaining('readonly') },
  ])
})

test('the next start fails unfinished jobs, and keeps the words of only the latest ten', async () => {
  const { db, queue, nextJob } = setUp()
  const clientStagingId = asStagingId('talk')
  const summary = job({ prompt: 'secret', clientStagingId }, 'auto-enrich')
  const [oldest] = Array.from({ length: 11 }, () => queue.enqueue(summary).jobId)
  // One job must be running before the quit, so that the restart finds both kinds of leftovers,
  // one in flight and ten pending. Each kind gets its own error text.
  await nextJob()
  queue.dispose()

  const restarted = createHeldLlmQueue(db).queue
  dropTextsOfOldLlmJobs(db)
  expect(restarted.list(ADA).map(({ payload }) => payload.prompt)).toEqual(Array(10).fill('secret'))
  const { errorText, payload } = restarted.getStatus(oldest ?? '') ?? {}
  // The eleventh job's row is still found by its id and keeps its recording, but its prompt is
  // gone.
  expect([errorText, payload]).toEqual(['app restarted during processing', job({ clientStagingId }).payload])

  // A job marked `besideWriteUp` that ends as cancelled doesn't hide the earlier failure of the
  // summary.
  restarted.cancel(restarted.enqueue(job({ clientStagingId, besideWriteUp: true }, 'auto-enrich')).jobId, ADA)
  expect(latestSummaryJobFailure(db, ADA, clientStagingId)?.errorText).toBe('app restarted before it started')
  expect(latestSummaryJobFailure(db, ADA, clientStagingId, Date.now())).toBeNull()
})
