/*
 * Tests the language model on three levels: through the HTTP interface, as a `LanguageModel` with
 * worker processes of its own, and as the `SharedRuns` that let repeated requests share one
 * answer. Small test models stand for real ones, one that answers and one that crashes. The number
 * of workers is read from the operating system.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { startTestCloud } from '@test/fixtures/cloud'
import { MODEL_ANSWER, testModels } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LanguageModel } from './language-model'
import { SharedRuns } from './shared-runs'

/**
 * For callers that do not give up: nobody keeps the controller, so this signal cannot fire.
 */
const NEVER = new AbortController().signal
const JOB = { prompt: 'Summarise: hello', transcript: 'hello' }

/**
 * Works on Linux only, where this file lists the child processes of the main thread. The ids are
 * separated by spaces, so empty parts are dropped, and an empty file counts as 0. Any other child
 * process would be counted too.
 */
function countWorkers(): number {
  const children = readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, 'utf8')
  return children.split(' ').filter(Boolean).length
}

test('summarises a transcript of any length with the model of its source, unless the application has none', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const summarise = (transcriptText: string) => cloud.call(mara, 'POST', '/meetings/enhance-inline', { transcriptText })
  writeModelsSource(cloud.modelsSource)
  expect((await summarise(' ')).status).toBe(400)
  // A thousand lines of 28 characters, 28,000 in all.
  expect(await summarise('A: We will send the budget.\n'.repeat(1000))).toEqual({
    status: 200,
    body: { enhancedMarkdown: expect.stringContaining('# Summary') },
  })

  // Once this file exists it decides alone: null means that there is no model, although the source
  // still has one. The running service must notice without a restart.
  writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), '{"languageModel":null}')
  expect(await summarise('Hello')).toMatchObject({
    status: 409,
    body: { error: expect.stringContaining('Local Mode') },
  })
})

test('after a model that crashes, jobs share one worker, which goes when it is idle', async () => {
  // The first call takes the crashing model out of the list, and later calls find it empty and get
  // the one that answers.
  const paths = [testModels.crashes]
  const model = new LanguageModel(() => [paths.pop() ?? testModels.answers], { threadCount: 1, idleMs: 50 })
  onTestFinished(() => model.stop())
  const { write } = model.of('mara')
  const crashed = write(JOB, NEVER)
  // Queued before the crash is awaited, so these jobs must outlive the worker that fails.
  const answers = Promise.all([write(JOB, NEVER), write(JOB, NEVER)])
  await expect(crashed).rejects.toMatchObject({ status: 502 })
  expect(await answers).toEqual([MODEL_ANSWER, MODEL_ANSWER])
  expect(countWorkers()).toBe(1)
  // With `idleMs` at 50 the worker soon ends by itself, and the poll waits for that.
  await expect.poll(countWorkers).toBe(0)
})

test('a job that is given up while it waits leaves the model loaded', async () => {
  const model = new LanguageModel(() => [testModels.answers], { threadCount: 1 })
  onTestFinished(() => model.stop())
  const { write } = model.of('mara')
  // The second job comes with a signal that has already fired, while the first one has yet to
  // finish.
  const [first, second] = [write(JOB, NEVER), write(JOB, AbortSignal.abort())]
  await expect(second).rejects.toMatchObject({ status: 502 })
  // The worker still runs after both jobs, so giving one up did not cost the loaded model.
  expect([await first, countWorkers()]).toEqual([MODEL_ANSWER, 1])
})

test('a repeated request gets the answer that the first one left behind, and abandoned work is stopped', async () => {
  const work = vi.fn(async (_signal: AbortSignal) => 'answer')
  const runs = new SharedRuns()
  // The caller is gone from the start, yet the work is finished and its answer kept.
  await runs.join('a', AbortSignal.abort(), work)
  expect(await runs.join('a', NEVER, work)).toBe('answer')
  expect(work).toHaveBeenCalledTimes(1)
  // The kept answer has been handed out by now, so the same key starts the work again.
  await runs.join('a', NEVER, work)
  expect(work).toHaveBeenCalledTimes(2)

  const caller = new AbortController()
  // This work ends only when its own signal fires. The answer `stopped` therefore shows that the
  // abort of the caller was passed on.
  const abandoned = new SharedRuns(0).join(
    'a',
    caller.signal,
    (signal) => new Promise((resolve) => signal.addEventListener('abort', () => resolve('stopped'))),
  )
  caller.abort()
  expect(await abandoned).toBe('stopped')
})
