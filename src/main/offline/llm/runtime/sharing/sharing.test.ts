/*
 * Checks the rules by which the language model and a live transcription share one computer: the
 * CPU route, the queue gate, the VRAM reserves and the GPU arbiter. The placement tests build a
 * fake set of readers, override what a case needs and run the real rules on it, so a case often
 * passes through several modules. Many figures sit exactly on a limit, so a change to a constant
 * or to a rounding step shows up here.
 */
import { BYTES_PER_MIB } from '@node/llm/vram'
import type { StoredSettings } from '@shared/settings'
import { expect, onTestFinished, test, vi } from 'vitest'
import { GpuArbiter, LLM_GPU_WAIT_TIMEOUT_MS } from './gpu-arbiter'
import { type RouteInputs, resolveCpuRouteThreadCap, resolveLiveRecordingLlmRoute } from './live-recording-route'
import { queuePausedProbeAnswer, resolveLiveRecordingLlmRouteNow, resolveQueueClaimGate } from './queue-gate'
import type { PlacementReaders } from './readers'
import { resolveFitReserveMbNow, resolveKeepLoadedLlmForFileTranscription } from './vram-budget'

/**
 * The largest entry is too big for the CPU route on the fake computer: 17,000 + 3072 MB exceeds
 * the 9830 MB budget that 16 GB gives.
 */
const MODEL_BYTES: Record<string, number> = { '2b': 966_533_376, '9b': 5_966_095_584, '27b': 17_000 * BYTES_PER_MIB }

function fail(): never {
  throw new Error('database is locked')
}

/** A computer with 16 GB that is transcribing on its processor. A model's id is also its path. */
function computer(settings: StoredSettings = {}, readers: Partial<PlacementReaders> = {}): PlacementReaders {
  return {
    isLocalTranscriptionActive: () => true,
    // Settings that a case leaves out read as null, except the speech model, which the VRAM rules
    // need in order to size their reserve.
    getSetting: (key) => settings[key] ?? (key === 'offline_meeting_stt_model' ? 'whisper-small' : null),
    getModelPath: (modelId) => modelId,
    getLoadedModelPath: () => null,
    getFileBytes: (path) => MODEL_BYTES[path],
    getTotalVramMb: async () => undefined,
    getRamTotalGB: () => 16,
    getInstalledEngineBackendKind: () => 'cpu',
    ...readers,
  }
}

const card = (vramMb: number) => ({ getTotalVramMb: async () => vramMb })

test.each<[Partial<RouteInputs>, string]>([
  [{}, 'live-transcription-owns-the-gpu'],
  [{ whisperBackendActive: 'unknown' }, 'live-transcription-owns-the-gpu'],
  [{ llmWeightsMb: 1844 }, 'insufficient-host-ram'],
  [{ llmWeightsMb: undefined }, 'model-size-unknown'],
  [{ whisperBackendActive: 'cpu' }, 'whisper-not-provably-on-gpu'],
  [{ whisperBackendActive: 'unknown', installedEngineBackendKind: 'unknown' }, 'whisper-not-provably-on-gpu'],
  [{ gpuOffloadEnabled: false, whisperBackendActive: 'cpu' }, 'gpu-offload-disabled'],
  [{ localTranscriptionActive: false, gpuOffloadEnabled: false }, 'no-local-transcription'],
])('route with %j: %s', (changes, reason) => {
  // The baseline is on the edge of the RAM budget: 1843 + 3072 = 4915 MB, which is all that 8 GB
  // allows. One more megabyte in the third case tips it over.
  const route = resolveLiveRecordingLlmRoute({
    localTranscriptionActive: true,
    whisperBackendActive: 'cuda',
    installedEngineBackendKind: 'gpu',
    gpuOffloadEnabled: true,
    ramTotalGB: 8,
    llmWeightsMb: 1843,
    ...changes,
  })
  expect(route).toMatchObject({ reason, forceCpu: reason === 'live-transcription-owns-the-gpu' })
})

test('the processor route leaves two cores to the transcription', () => {
  // `map` also passes an index, which the function ignores because it takes one parameter. A
  // single core still yields the minimum of two threads.
  expect([16, 4, 1, 0, -4, Number.NaN].map(resolveCpuRouteThreadCap)).toEqual([
    14,
    2,
    2,
    undefined,
    undefined,
    undefined,
  ])
})

// The back end setting is unset and reads as 'unknown', and the installed build is 'cpu', so the
// CPU route is not forced. Cases with offload on therefore get past the deferral and are decided
// by residency or VRAM. When a reader throws, the gate allows the claim.
test.each<[string, PlacementReaders, boolean]>([
  ['nothing is transcribed', computer({}, { isLocalTranscriptionActive: () => false }), true],
  ['there is no card', computer(), false],
  ['both models fit', computer({}, card(8800)), true],
  ['the speech model is large', computer({ offline_meeting_stt_model: 'whisper-large-v3' }, card(8800)), false],
  ['another model is loaded', computer({}, { ...card(6144), getLoadedModelPath: () => '2b' }), false],
  [
    'the model is loaded, its row unreadable',
    computer({}, { getLoadedModelPath: () => '9b', getModelPath: fail }),
    true,
  ],
  ['offload is off', computer({ qwen3_gpu_offload: 'false' }, card(24_000)), false],
  ['a reader throws', computer({}, { isLocalTranscriptionActive: fail }), true],
])('claim of the 9B model when %s', async (_name, readers, allowed) => {
  const gate = await resolveQueueClaimGate(readers, '9b')
  // The gate and the route are evaluated separately, so the case with a throwing reader exercises
  // the fallback of both.
  const answer = queuePausedProbeAnswer(gate, await resolveLiveRecordingLlmRouteNow(readers, '9b'))
  expect(gate.allowed).toBe(allowed)
  expect(answer).toMatchObject({ paused: !allowed, reason: allowed ? null : 'local-transcription-active' })
})

test('beside a transcription on the card a job is deferred without a VRAM probe, unless RAM is short too', async () => {
  const readers = computer({ whisper_backend_active: 'cuda' }, { getTotalVramMb: vi.fn(async () => 12_288) })
  const gate = await resolveQueueClaimGate(readers, '2b')
  const answer = queuePausedProbeAnswer(gate, await resolveLiveRecordingLlmRouteNow(readers, '2b'))
  expect(gate.allowed).toBe(false)
  // `cpuRouted` is false although the route forces the CPU, because it also requires that the gate
  // allowed the job.
  expect(answer).toMatchObject({ paused: false, reason: null, deferred: true, cpuRouted: false })
  // Must come before the next claim: the 27B model is refused the CPU route for lack of RAM, so
  // its gate goes on to read the VRAM.
  expect(readers.getTotalVramMb).not.toHaveBeenCalled()
  // `toEqual` would fail on an extra `deferred: true`, so this also shows that the refusal is a
  // plain block.
  expect(await resolveQueueClaimGate(readers, '27b')).toEqual({
    allowed: false,
    reason: gate.reason,
    detail: expect.any(String),
  })
})

test('VRAM for the speech model is reserved only where the free figure does not count it', () => {
  // The two results differ by 900 MB, the share of the speech model; 768 MB remains in both.
  expect([false, true].map((isSystemWide) => resolveFitReserveMbNow(computer(), isSystemWide))).toEqual([1668, 768])
  // Unreadable settings drop the speech model's share instead of making the call fail.
  expect(resolveFitReserveMbNow(computer({}, { getSetting: fail }), false)).toBe(768)
})

// The limit is the speech model plus 768 MB: 900 + 768 = 1668, so one megabyte less gives up the
// loaded model. An unknown figure on either side does too.
test.each([
  [1668, 900, true],
  [1667, 900, false],
  [undefined, 900, false],
  [9000, undefined, false],
])('with %s MB free and a speech model of %s MB, keeping the loaded model is %s', (freeMb, whisperMb, keep) => {
  expect(resolveKeepLoadedLlmForFileTranscription(freeMb, whisperMb).keep).toBe(keep)
})

test('the arbiter counts each decode once, whatever its listeners do, and bounds the wait', async () => {
  vi.useFakeTimers()
  // Registered at once, so the real timers come back even when an assertion fails.
  onTestFinished(() => void vi.useRealTimers())
  const arbiter = new GpuArbiter()
  const listener = vi.fn()
  // Added before the recording listener, so its exception would keep that one from being called if
  // the arbiter did not catch it.
  arbiter.onLiveDecodeDemandChange(fail)
  arbiter.onLiveDecodeDemandChange(listener)
  const [endFirst, endSecond] = [arbiter.beginLiveDecode(), arbiter.beginLiveDecode()]
  endFirst()
  // The repeated call must not count. Otherwise the count would reach zero while the second decode
  // still runs, and the wait below would resolve as idle.
  endFirst()

  const longWait = arbiter.awaitGpuIdleForLlm()
  vi.advanceTimersByTime(LLM_GPU_WAIT_TIMEOUT_MS)
  // Starts after the clock has moved, so its own timer has not fired when the last decode ends.
  const shortWait = arbiter.awaitGpuIdleForLlm()
  endSecond()
  expect([await longWait, await shortWait]).toEqual(['timed-out', 'idle'])
  // Two overlapping decodes produce one start and one end, since listeners hear of the changes
  // from zero to one and back.
  expect(listener.mock.calls).toEqual([[true], [false]])
})
