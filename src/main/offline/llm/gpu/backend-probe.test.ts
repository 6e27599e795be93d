import { workerPath } from '@node/processes/worker'
import { testModels } from '@test/fixtures/engines'
import { expect, test, vi } from 'vitest'
import { runBackendCapabilityProbe, runBindingProbe } from './backend-probe'

test('measures a real model, and says honestly which back end this computer lacks', async () => {
  const onCandidate = vi.fn()
  const input = { modelPath: testModels.answers, promptTokens: 64, contextSize: 512 }
  const [lacking, processor] = await runBackendCapabilityProbe({ ...input, candidates: ['cuda', 'cpu'], onCandidate })

  expect(lacking).toMatchObject({ backend: 'cuda', ok: false, code: 'load_failed', error: expect.any(String) })
  expect(processor).toMatchObject({ backend: 'cpu', ok: true })
  expect(processor?.warmPrefillTokensPerSec).toBeGreaterThan(0)
  expect(onCandidate.mock.calls.map(([{ backend, phase }]) => `${backend} ${phase}`)).toEqual([
    'cuda started',
    'cuda finished',
    'cpu started',
    'cpu finished',
  ])
})

test('a crash and a hang end only their own worker', async () => {
  const [crashed] = await runBackendCapabilityProbe({ candidates: ['cpu'], modelPath: testModels.crashes })
  expect(crashed).toMatchObject({ ok: false, crashed: true, error: expect.stringContaining('exited with code') })

  const silent = { workerPath: workerPath('scripted-llm'), timeoutMs: 30 }
  const [hung] = await runBackendCapabilityProbe({ candidates: ['vulkan'], modelPath: 'none', ...silent })
  expect(hung).toMatchObject({ ok: false, timedOut: true, error: expect.stringContaining('30 ms') })
  expect(await runBindingProbe({ backend: 'vulkan' }, silent)).toMatchObject({ ok: false, timedOut: true })
})

test('a cancel leaves out the candidates that are still to come', async () => {
  const controller = new AbortController()
  const outcomes = await runBackendCapabilityProbe({
    candidates: ['cuda', 'vulkan', 'cpu'],
    modelPath: 'none',
    workerPath: workerPath('scripted-llm'),
    signal: controller.signal,
    onCandidate: () => controller.abort(),
  })
  expect(outcomes).toMatchObject([{ backend: 'cuda', ok: false }])
})
