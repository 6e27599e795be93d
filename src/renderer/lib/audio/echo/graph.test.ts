/*
 * Runs the path from loading a canceller to the mono sum in offline audio contexts and measures
 * what comes out. Synthetic noise plays the computer's sound, and a delayed, quieter copy of it
 * plays the microphone, so whatever is left in the output is echo that was not cancelled. Other
 * tests cover the choice of sources, the fall-backs, the gains of the sum and the cache of the
 * AEC3 flag. That cache and the compiled modules outlive a single test, which is why the clock for
 * the flag only moves forward.
 */
import { recorder } from '@bridge/namespaces/recorder'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startAec3Engine } from './aec3/engine'
import { FLAG_TTL_MS, isAec3Enabled } from './aec3/flag'
import { selectCaptureGraph } from './capture-plan'
import { loadAecWorklet } from './load'
import { AEC_SAMPLE_RATE as RATE } from './protocol'
import { type WireOptions, wireAecMonoSum } from './wire'

const FLAG = 'GET /settings/public/desktop_aec_mode'
const enableKey = 'aec_enabled'
const breadcrumb = () => {}

afterEach(() => void vi.restoreAllMocks())

/** The flag's cache lasts as long as the page, so each test reads it at a later time. */
let now = Date.now()
function afterFlagExpired(): number {
  // Two lifetimes are 20 minutes, so the reply that an earlier test cached has expired.
  now += 2 * FLAG_TTL_MS
  return now
}

/** They could pass on a busy machine. */
function withoutTimeLimits() {
  // Only setTimeout stands still, so the engine's limit of 3 seconds can't run out however slow
  // the start is.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

async function turnAec3On() {
  await storeSession()
  // Kept before the fake cloud takes over fetch, and put back below, because the wasm has to be
  // fetched for real.
  const realFetch = fetch
  const cloud = fakeCloud()
  cloud.answer(FLAG, json({ value: true }))
  withoutTimeLimits()
  // This reply is stamped at least 20 minutes ahead of the clock. When loadAecWorklet then asks
  // with the real time, the reply's age is negative, so the cached true is used without a request.
  expect(await isAec3Enabled(afterFlagExpired())).toBe(true)
  vi.mocked(fetch).mockImplementation(realFetch)
}

/** The microphone hears nothing but the loudspeakers, 50 ms late. The computer's sound is left out of the sum. */
function wireRoom(context: BaseAudioContext, algorithm: Parameters<typeof wireAecMonoSum>[3], options?: WireOptions) {
  const buffer = new AudioBuffer({ length: 10 * RATE, sampleRate: RATE })
  let last = 0
  buffer.getChannelData(0).forEach((_, at, samples) => {
    // Keeping 0.9 of the last value makes smooth noise. Its RMS is about 0.05 × √(1/12) / √(1 −
    // 0.81) ≈ 0.033, which the gain of 0.3 below turns into an echo of about 0.01.
    last = 0.9 * last + 0.05 * (Math.random() - 0.5)
    samples[at] = last
  })
  const far = new AudioBufferSourceNode(context, { buffer, loop: true })
  far.start()
  const microphone = far
    .connect(new DelayNode(context, { delayTime: 0.05 }))
    .connect(new GainNode(context, { gain: 0.3 }))
  // Minus infinity dB is a gain of 10 ** −∞ = 0, so the output is the cleaned microphone alone
  // unless a test passes another gain.
  const { output } = wireAecMonoSum(context, microphone, far, algorithm, breadcrumb, {
    systemManualGainDb: Number.NEGATIVE_INFINITY,
    ...options,
  })
  return { output, microphone }
}

const rmsOf = (samples: Float32Array) => Math.sqrt(samples.reduce((sum, each) => sum + each ** 2, 0) / samples.length)
/** The level of the echo that `wireRoom` makes. */
const ECHO_RMS = 0.01

// The fall-back is flagged in one row only: both were asked for and just the microphone opened. A
// missing microphone gives the computer's sound even when only the microphone was asked for.
test.each([
  ['both', true, true, { graph: 'mix', systemFellBack: false }],
  ['both', true, false, { graph: 'mic', systemFellBack: true }],
  ['both', false, true, { graph: 'system', systemFellBack: false }],
  ['both', false, false, { error: 'no-audio-source' }],
  ['microphone', true, true, { graph: 'mic', systemFellBack: false }],
  ['microphone', false, true, { graph: 'system', systemFellBack: false }],
  ['system', true, false, { error: 'system-audio-unavailable' }],
] as const)('source %s with microphone %s and computer sound %s', (source, microphone, system, plan) => {
  expect(selectCaptureGraph(source, { microphone, system })).toEqual(plan)
})

// Undefined takes the default of loadBest, which keeps MDF off, so the user's choice of it ends in
// NLMS.
test.each([
  { chosen: 'speex-mdf', isMdfDisabled: undefined, runs: 'nlms-dtd' },
  { chosen: 'speex-mdf', isMdfDisabled: false, runs: 'speex-mdf' },
] as const)('$runs cancels echo on the audio thread', async ({ chosen, isMdfDisabled, runs }) => {
  fakeDesktop.settings = { aec_algorithm: chosen }
  const context = new OfflineAudioContext(1, 8 * RATE, RATE)
  const { aecAlgorithm } = await loadAecWorklet(context, { enableKey, isMdfDisabled }, breadcrumb)
  expect(aecAlgorithm).toBe(runs)

  wireRoom(context, aecAlgorithm).output.connect(context.destination)
  // MDF instantiates its module between quanta, and offline rendering leaves no time between them.
  for (let second = 0.25; second < 4; second += 0.25) void context.suspend(second).then(() => context.resume())
  const rendered = (await context.startRendering()).getChannelData(0)
  // Only the last of 8 seconds counts, which gives the filter time to adapt. A quarter of the
  // level is 12 dB less echo.
  expect(rmsOf(rendered.subarray(7 * RATE))).toBeLessThan(ECHO_RMS / 4)
})

test('AEC3 cancels echo in its worker, which ends with the context', async () => {
  await turnAec3On()
  // The engine creates its worker itself, so the spy has to sit on the prototype.
  const terminate = vi.spyOn(Worker.prototype, 'terminate')
  const context = new OfflineAudioContext(1, 6 * RATE, RATE)
  const { aecAlgorithm } = await loadAecWorklet(context, { enableKey, allowAec3: true }, breadcrumb)
  // The steps below wait with setTimeout, which would never fire while it is faked.
  vi.useRealTimers()
  expect(aecAlgorithm).toBe('webrtc-aec3')

  const onFault = vi.fn()
  wireRoom(context, aecAlgorithm, { onFault }).output.connect(context.destination)
  // Rendering in small steps lets the worker keep up.
  for (let second = 0.02; second < 6; second += 0.02) {
    // Each step renders 20 ms, which is two frames, and then leaves 10 ms of real time for the
    // worker's replies.
    void context.suspend(second).then(() => setTimeout(() => context.resume(), 10))
  }
  const rendered = (await context.startRendering()).getChannelData(0)
  // Takes 50 windows of 10 ms, one every 100 ms from the first second on. The quietest one
  // decides, so stretches in which the worker fell behind don't fail the test.
  const levels = Array.from({ length: 50 }, (_, at) => rmsOf(rendered.subarray(RATE + at * 4800).subarray(0, 480)))
  expect(Math.min(...levels)).toBeLessThan(ECHO_RMS / 3)
  // The worker is ended by the context's statechange event, which may come after the rendered
  // buffer, hence the poll.
  await expect.poll(() => terminate).toHaveBeenCalled()
})

test('when AEC3 cannot start, NLMS runs and the fall-back is recorded', async () => {
  await turnAec3On()
  fakeDesktop.handle(recorder.reportAudioHealthEvent, () => true)
  // The engine's init message throws, which rejects the start before the bridge is added. The
  // context is therefore still free for the NLMS processor.
  vi.spyOn(Worker.prototype, 'postMessage').mockThrow(new RangeError('no memory'))
  const context = new OfflineAudioContext(1, 6 * RATE, RATE)
  const loaded = await loadAecWorklet(context, { enableKey, allowAec3: true }, breadcrumb)

  expect(loaded).toEqual({ aecEnabled: true, aecAlgorithm: 'nlms-dtd' })
  expect(fakeDesktop.callsOf(recorder.reportAudioHealthEvent)).toMatchObject([
    [{ sessionId: null, eventType: 'aec3_fallback_to_nlms', severity: 'warning', payload: { enableKey } }],
  ])
  wireRoom(context, 'nlms-dtd').output.connect(context.destination)
  expect(rmsOf((await context.startRendering()).getChannelData(0).subarray(5 * RATE))).toBeLessThan(ECHO_RMS / 4)
})

test('a worker that never replies is ended', async () => {
  const worker = { postMessage() {}, terminate: vi.fn(), onmessage: null, onerror: null }
  // The stub ignores its messages, so nothing but the limit of 1 ms can settle the start.
  await expect(startAec3Engine({ createWorker: () => worker, timeoutMs: 1 })).rejects.toThrow('aec3-start-timeout')
  expect(worker.terminate).toHaveBeenCalledOnce()
})

test.each([
  { why: 'the setting is off', rate: RATE, setting: 'false', addsModule: true },
  { why: 'the context has another rate', rate: 44_100, setting: 'true', addsModule: true },
  { why: 'the processor does not load', rate: RATE, setting: 'true', addsModule: false },
] as const)('there is no canceller when $why', async ({ rate, setting, addsModule }) => {
  fakeDesktop.settings = { aec_enabled: setting }
  const context = new OfflineAudioContext(1, rate, rate)
  // NLMS is loaded through addModule too, so nothing is left to fall back on.
  if (!addsModule) vi.spyOn(context.audioWorklet, 'addModule').mockRejectedValue(new Error('refused'))
  expect(await loadAecWorklet(context, { enableKey }, breadcrumb)).toMatchObject({ aecEnabled: false })
})

// A balance of −99 is clamped to −10 and doubles the microphone. A balance of 5 gives the
// computer's sound 1.5, and −20 dB is a factor of 0.1, which makes 0.15.
test.each<{ options: WireOptions; microphone: number; system: number }>([
  { options: {}, microphone: 1, system: 1 },
  { options: { micSystemBalance: -99 }, microphone: 2, system: 1 },
  { options: { micSystemBalance: 5, systemManualGainDb: -20 }, microphone: 1, system: 0.15 },
  {
    options: {
      micSystemBalance: 5,
      // Silent until it is started. The expected 3 shows that it was started and that the
      // balance's 1.5 does not multiply its output.
      systemLeveler(context, input) {
        const output = new GainNode(context, { gain: 0 })
        input.connect(output)
        return { output, start: () => void output.gain.setValueAtTime(3, 0), dispose() {} }
      },
    },
    microphone: 1,
    system: 3,
  },
])('the sum holds the microphone × $microphone and the computer × $system', async ({ options, ...gains }) => {
  const context = new OfflineAudioContext(1, RATE / 4, RATE)
  await loadAecWorklet(context, { enableKey }, breadcrumb)
  // The computer's sound is too quiet to count as a far side, so the microphone is left as it is.
  const microphone = new ConstantSourceNode(context, { offset: 0.1 })
  const system = new ConstantSourceNode(context, { offset: 0.002 })
  for (const source of [microphone, system]) source.start()
  wireAecMonoSum(context, microphone, system, 'nlms-dtd', breadcrumb, options).output.connect(context.destination)
  const sum = (await context.startRendering()).getChannelData(0).at(-1)
  // With a balance of 5 and −20 dB, for example, the sum is 0.1 × 1 + 0.002 × 0.15 = 0.1003. The
  // last sample is read, when the gains have had a quarter of a second to settle.
  expect(sum).toBeCloseTo(0.1 * gains.microphone + 0.002 * gains.system, 5)
})

test('the AEC3 flag: only a literal true counts, replies are cached, and without one the last holds', async () => {
  await storeSession()
  withoutTimeLimits()
  const cloud = fakeCloud()
  // One reply for each request, in order: a string instead of a boolean, an error status with a
  // true body, a real true, and no reply.
  cloud.answer(FLAG, json({ value: 'true' }), json({ value: true }, 500), json({ value: true }), unreachable)

  expect(await isAec3Enabled(afterFlagExpired())).toBe(false)
  expect(await isAec3Enabled(afterFlagExpired())).toBe(false)
  // One millisecond before the second reply expires, so this makes no request. That is why five
  // calls lead to four requests.
  expect(await isAec3Enabled(now + FLAG_TTL_MS - 1)).toBe(false)
  expect(await isAec3Enabled(afterFlagExpired())).toBe(true)
  // The request fails here, and the true from the call before is kept.
  expect(await isAec3Enabled(afterFlagExpired())).toBe(true)
  expect(cloud.requestsOf(FLAG)).toHaveLength(4)
})
