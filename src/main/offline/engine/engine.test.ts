/*
 * Checks three lookups against tables and sample names: a language setting becomes a whisper code,
 * a start-up banner becomes a backend, and a list of file names gives the newest voice-activity
 * model.
 */
import { parseWhisperBackendFromBanner } from '@node/speech/backend'
import { engineLanguage } from '@node/speech/language'
import { expect, test } from 'vitest'
import { pickNewestSileroVadModel } from './paths'

test.each([
  ['de_ch', 'de'],
  [' en-US ', 'en'],
  ['nb', 'no'],
  ['German', 'de'],
  ['haitian creole', 'ht'],
  ['yue', 'yue'],
  ['multi', 'auto'],
  ['xx', 'auto'],
  [null, 'auto'],
])('the language %j reaches whisper as %s', (language, code) => {
  expect(engineLanguage(language)).toBe(code)
})

// A `using … backend` line outranks the device lists, so a Vulkan device next to `using CUDA1`
// gives `cuda`. A device that is only listed counts for nothing once `no GPU found` follows.
test.each([
  [
    'ggml_metal_init: found device\nwhisper_backend_init_gpu: device 0: MTL0\nwhisper_backend_init_gpu: no GPU found',
    'cpu',
  ],
  ['whisper_backend_init_gpu: using MTL0 backend', 'metal'],
  ['ggml_vulkan: 1 device\nwhisper_backend_init_gpu: using CUDA1 backend', 'cuda'],
  ['whisper_backend_init_gpu: using SYCL0 backend', 'unknown'],
  ['ggml_cuda_init: found 1 CUDA devices', 'cuda'],
  ['ggml_vulkan: Found 1 Vulkan devices', 'vulkan'],
  ['system_info: AVX2 = 1 | CUDA = 0', 'cpu'],
  ['', 'unknown'],
])('the banner %j means %s', (banner, backend) => {
  expect(parseWhisperBackendFromBanner(banner)).toBe(backend)
})

test('versions of the voice-activity model are compared as numbers', () => {
  // As text, 6.2.0 would beat 6.10.0. The `.part` name has the highest number, 7, so it would win
  // if the ending were not checked.
  const names = ['ggml-silero-v6.2.0.bin', 'ggml-silero-v6.10.0.bin', 'ggml-silero-v7.bin.part', 'whisper-cli']
  expect(pickNewestSileroVadModel(names)).toBe('ggml-silero-v6.10.0.bin')
  expect(pickNewestSileroVadModel(['whisper-cli'])).toBeNull()
})
