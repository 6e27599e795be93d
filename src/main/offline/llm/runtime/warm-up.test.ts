/*
 * Checks which model is chosen for loading at start-up, and that a warm-up gives way to a running
 * transcription. The choice is tested with plain settings against a fixed list of ready models,
 * the warm-up with readers that report a transcription.
 */
import type { StoredSettings } from '@shared/settings'
import { testModels } from '@test/fixtures/engines'
import { createTestLlmRuntime } from '@test/fixtures/llm-runtime'
import { expect, test } from 'vitest'
import { pickModelToWarmAtBoot, warmUp } from './warm-up'

/**
 * The largest model stands first and the smallest last, so taking the last id without sorting
 * would fail. `whisper-small` counts as 0 and drops out.
 */
const READY = ['qwen3.8-27b-ud-q4-k-xl', 'qwen3.5-4b-ud-q4-k-xl', 'whisper-small', 'qwen3-0.6b-q4-k-m']

test.each<[StoredSettings, string | null]>([
  [{}, 'qwen3.8-27b-ud-q4-k-xl'],
  [
    { offline_default_ai_model: 'local-qwen3.5-4b-ud-q4-k-xl', qwen3_backend_picked: 'vulkan' },
    'qwen3.5-4b-ud-q4-k-xl',
  ],
  [{ offline_default_ai_model: 'local-qwen3-8b-q4-k-m' }, 'qwen3.8-27b-ud-q4-k-xl'],
  [{ qwen3_warm_at_boot: 'false' }, null],
  [{ qwen3_backend_picked: 'cpu' }, null],
])('at start-up, %j warms %s', (settings, modelId) => {
  expect(pickModelToWarmAtBoot((key) => settings[key] ?? null, READY)).toBe(modelId)
})

test('a warm-up during a transcription touches nothing', async () => {
  const busy = { isLocalTranscriptionActive: () => true, getModelPath: () => testModels.answers }
  const { slot, readers } = createTestLlmRuntime({}, busy)
  expect(await warmUp(slot, readers, 'qwen3-4b')).toEqual({ ok: true, elapsedMs: 0, skipped: true })
  expect(slot.peekGlobalOfflineLLMService()).toBeNull()
})
