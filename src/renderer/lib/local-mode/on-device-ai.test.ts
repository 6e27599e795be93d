import type { LocalLlmRunRequest, LocalLlmRunResult } from '@bridge/namespaces/offline/transcribe'
import { expect, test } from 'vitest'
import { computeLocalLlmTimeoutMs, LocalLlmTimeoutError, runLocalLlmWithBudget } from './on-device-ai'

const QUESTION = { llmModelId: 'm', op: 'ask', jobId: 'my-own-job' } as const

function modelAnswering(reply: LocalLlmRunResult) {
  const calls: (LocalLlmRunRequest | string)[] = []
  return {
    calls,
    async llmRun(request: LocalLlmRunRequest) {
      calls.push(request)
      return reply
    },
    async llmCancel(jobId: string) {
      calls.push(`cancel ${jobId}`)
      throw new Error('The job has ended')
    },
  }
}

test('the budget grows with the prompt and on the processor, up to a ceiling', () => {
  const onProcessor = { cpuRouted: true }
  expect([-5, Number.NaN, 501, 1e9].map((size) => computeLocalLlmTimeoutMs(size))).toEqual([
    30_000, 30_000, 34_000, 90_000,
  ])
  expect([0, 1e9].map((size) => computeLocalLlmTimeoutMs(size, onProcessor))).toEqual([120_000, 300_000])
})

test.each([
  ['before', ['cancel my-own-job']],
  ['during', ['cancel my-own-job']],
  ['after', []],
])('an abort %s the run', async (when, cancels) => {
  const model = modelAnswering({ ok: false, error: 'cancelled' })
  const aborter = new AbortController()
  if (when === 'before') aborter.abort()
  const run = runLocalLlmWithBudget(model, QUESTION, 500, { signal: aborter.signal })
  if (when === 'during') aborter.abort()
  expect(await run).toEqual({ ok: false, error: 'cancelled' })
  aborter.abort()
  expect(model.calls).toEqual([{ ...QUESTION, runBudgetMs: 500, priority: 'background' }, ...cancels])
})

test('running out of time is an error of its own kind', async () => {
  const run = runLocalLlmWithBudget(modelAnswering({ ok: false, error: 'late', timedOut: true }), QUESTION, 500)
  await expect(run).rejects.toEqual(new LocalLlmTimeoutError(500))
})
