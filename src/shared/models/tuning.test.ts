/*
 * Checks how stored texts and facts about a machine become engine values, along with the source,
 * clamp or warning of each. Machines and durations are plain numbers, so no hardware is read. An
 * override counts only while its auto setting is the text "false", which is why the helpers set
 * both.
 */
import { expect, test } from 'vitest'
import { resolveCpuThreads, resolveQwen3GpuLayers, resolveQwen3UseMmap, resolveWhisperProcessors } from './tuning'

const MACHINE = { physicalCores: 8, logicalCores: 16 }
const INVALID = 'manual-invalid-fallback-to-auto'

test('threads: automatic, capped, and a rejected override', () => {
  const manual = (text: string) => resolveCpuThreads(MACHINE, { cpuThreadsAuto: 'false', cpuThreadsManual: text })
  // The override of 2 is ignored because the auto setting is unset. Without a physical count, half
  // of the 12 logical cores gives 6.
  expect(resolveCpuThreads({ logicalCores: 12 }, { cpuThreadsManual: '2' })).toEqual({ value: 6, source: 'auto' })
  expect(manual('32')).toEqual({ value: 16, source: 'manual' })
  expect(manual('0')).toEqual({
    value: 8,
    source: INVALID,
    warning: 'Manual CPU thread override "0" is not a positive integer; using auto-detected value (8) instead.',
  })
})

test.each([
  { minutes: 2, value: 1 },
  { minutes: 20, value: 4 },
  { minutes: 20, gpuBackend: true, value: 1, clamp: 'gpu-single' },
  { minutes: 31, value: 3, clamp: 'int32-overflow-guard' },
  { minutes: 40, value: 2, clamp: 'int32-overflow-guard' },
  { minutes: 60, value: 1, clamp: 'int32-overflow-guard' },
  { minutes: 0, value: 1, clamp: 'int32-overflow-guard' },
])('$minutes minutes get $value processors', ({ minutes, gpuBackend, value, clamp }) => {
  // At 31 minutes, 4 processors would need 300 * 7,440,000 = 2,232,000,000, which is above the
  // 32-bit limit, so 3 remain.
  const decision = resolveWhisperProcessors(MACHINE, {}, minutes * 60, { gpuBackend })
  expect([decision.value, decision.clamp]).toEqual([value, clamp])
})

test.each([
  { vramMb: undefined, expected: { kind: 'fit', source: 'auto' } },
  { vramMb: 4596, expected: { kind: 'fit' } },
  { vramMb: 2048, expected: { kind: 'partial', layers: 13 } },
  { vramMb: 550, expected: { kind: 'cpu' } },
  { vramMb: 100, manual: 'max', expected: { kind: 'fit', source: 'manual' } },
  { vramMb: 100, manual: '14', expected: { kind: 'partial', layers: 14, source: 'manual' } },
  { vramMb: 0, manual: 'lots', expected: { kind: 'cpu', source: INVALID, warning: expect.stringContaining('"lots"') } },
])('GPU layers with $vramMb MB and the override $manual', ({ vramMb, manual, expected }) => {
  // With 2048 MB, 1548 MB are left after the headroom. A layer takes 4096 / 36, about 113.8 MB, so
  // 13 fit. With 550 MB, the remaining 50 MB hold none.
  const machine = { vramMb, gpuDeviceEnumerated: true, modelSizeMb: 4096, approxLayerCount: 36 }
  const settings = { qwen3GpuLayersAuto: `${!manual}`, qwen3GpuLayersManual: manual }
  expect(resolveQwen3GpuLayers(machine, settings)).toMatchObject(expected)
})

test('memory mapping is turned off only by "false"', () => {
  const manual = (text: string) => resolveQwen3UseMmap({ qwen3UseMmapAuto: 'false', qwen3UseMmapManual: text })
  expect([manual(' FALSE'), manual('maybe')]).toMatchObject([{ value: false }, { value: true, source: INVALID }])
})
