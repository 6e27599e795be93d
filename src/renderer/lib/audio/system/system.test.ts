import type { HelperEvent, NativePlan } from '@bridge/namespaces/native-system-audio'
import { constantStream, createAudioContext, endStream } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LevelMeter } from '../levels'
import { stopTracks } from '../release'
import { acquireSystemAudio } from './acquire'
import { defaultOutputDeviceName, watchDefaultOutput } from './default-output'
import { FeederQueue } from './feeder-queue'
import { NativeSystemAudioSwitch } from './native-switch'

const PLAN: NativePlan = {
  mode: 'auto',
  primary: 'native',
  reason: 'auto',
  windowsBuild: 26_100,
  gpuCompositing: null,
  candidates: [{ kind: 'process-exclude' }, { kind: 'endpoint', role: 'console', skipIfConsole: false }],
}
const FAILURE: HelperEvent = { event: 'error', stage: 'activate', message: 'denied' }
const started = (sampleRate: number) =>
  ({ event: 'started', mode: '', endpointName: null, sampleRate, channels: 2 }) as const

/** Each helper reports its first event at once, if it has one. Its id is the kind of its candidate. */
function createBridge(firstEvents: Record<string, HelperEvent>) {
  const helpers = new Map<string, { onPcm(bytes: Uint8Array): void; onEvent(event: HelperEvent): void }>()
  const bridge = {
    getPlan: async () => PLAN,
    start: async ({ kind }: { kind: string }) => kind,
    stop: vi.fn(async (_id: string) => true),
    subscribe(id: string, onPcm: (bytes: Uint8Array) => void, onEvent: (event: HelperEvent) => void) {
      helpers.set(id, { onPcm, onEvent })
      if (firstEvents[id]) onEvent(firstEvents[id])
    },
    unsubscribe: (id: string) => void helpers.delete(id),
  }
  return { bridge, helpers, report: () => {} }
}

test.each([48_000, 44_100])('one stream carries a helper at %i Hz, and the loopback once that fails', async (rate) => {
  const loopback = constantStream(0.1)
  const { helpers, ...dependencies } = createBridge({ 'process-exclude': FAILURE, endpoint: started(rate) })
  const system = await acquireSystemAudio(async () => loopback, dependencies)
  const stream = system?.stream as MediaStream
  const meter = new LevelMeter(createAudioContext().createMediaStreamSource(stream))

  const unaligned = new Uint8Array([0, ...new Uint8Array(new Float32Array(20_000).fill(0.5).buffer)])
  const pushAndListen = () => {
    helpers.get('endpoint')?.onPcm(unaligned.subarray(1))
    return meter.readRms()
  }
  await expect.poll(pushAndListen).toBeCloseTo(0.5)
  expect(system?.getPath()).toBe('native')

  helpers.get('endpoint')?.onEvent(FAILURE)
  await expect.poll(() => meter.readRms()).toBeCloseTo(0.1)
  expect(dependencies.bridge.stop.mock.calls).toEqual([['process-exclude'], ['endpoint']])
  stopTracks(stream)
  expect(loopback.active).toBe(false)
})

test('the stream outlives a loopback that it does not use, and ends when no source is left', async () => {
  const loopback = constantStream(0.1)
  const { helpers, ...dependencies } = createBridge({ 'process-exclude': started(48_000) })
  const system = await acquireSystemAudio(async () => loopback, dependencies)
  const onEnded = vi.fn()
  system?.stream.getTracks()[0]?.addEventListener('ended', onEnded)
  await expect.poll(() => system?.getPath()).toBe('native')

  endStream(loopback)
  expect(system?.stream.active).toBe(true)
  helpers.get('process-exclude')?.onEvent(FAILURE)
  expect(onEnded).toHaveBeenCalledOnce()

  const failing = createBridge({ 'process-exclude': FAILURE, endpoint: FAILURE })
  expect(await acquireSystemAudio(async () => null, failing)).toBeNull()
})

test('of several screens the browser would ask for one, so its loopback is opened only when no helper works', async () => {
  const openLoopback = vi.fn(async () => constantStream(0.1))
  const acquire = (firstEvents: Record<string, HelperEvent>) =>
    acquireSystemAudio(openLoopback, { ...createBridge(firstEvents), isExtended: true })
  const native = await acquire({ 'process-exclude': started(48_000) })
  expect([native?.getPath(), openLoopback.mock.calls.length]).toEqual(['native', 0])
  const failing = await acquire({ 'process-exclude': FAILURE, endpoint: FAILURE })
  expect([failing?.getPath(), openLoopback.mock.calls.length]).toEqual(['chromium', 1])
})

test('helpers that never report are stopped', async () => {
  const { bridge, report } = createBridge({})
  const output = { hasLoopback: false, useNative: vi.fn(), useChromium: vi.fn(), pushPcm: vi.fn() }
  expect(await new NativeSystemAudioSwitch(bridge, PLAN, output, report, 1).start()).toBe(false)
  expect(bridge.stop).toHaveBeenCalledTimes(2)
  expect(output.useChromium).toHaveBeenCalledOnce()
})

test('a helper that worked for a while and dies is started again, and the output outlives that', async () => {
  const { bridge, helpers, report } = createBridge({ 'process-exclude': started(48_000) })
  const output = { hasLoopback: false, useNative: vi.fn(), useChromium: vi.fn(), pushPcm: vi.fn() }
  const nativeSwitch = new NativeSystemAudioSwitch(bridge, PLAN, output, report, 1000, 0)
  expect(await nativeSwitch.start()).toBe(true)
  helpers.get('process-exclude')?.onEvent(FAILURE)
  await expect.poll(() => output.useNative.mock.calls.length).toBe(2)
  expect(output.useChromium).not.toHaveBeenCalled()
  nativeSwitch.stop()
  expect(bridge.stop).toHaveBeenCalledTimes(2)
})

test('the feeder splits channels, is silent when dry, and skips ahead when it has fallen behind', () => {
  const queue = new FeederQueue(2, 100)
  const render = () => {
    const outputs = [new Float32Array(4), new Float32Array(4)]
    queue.render(outputs)
    return outputs.map((output) => output.join(' '))
  }
  queue.push(Float32Array.of(1, -1, 2, -2, 3, -3))
  expect(render()).toEqual(['1 2 3 0', '-1 -2 -3 0'])
  queue.push(Float32Array.from({ length: 200 }, (_, at) => at))
  expect(render()).toEqual(['194 196 198 0', '195 197 199 0'])

  // What came late stays late only until the next pause.
  queue.push(Float32Array.of(...Array(40).fill(0), 7, -7))
  expect([render(), render()].map(([left]) => left)).toEqual(['0 0 0 0', '0 7 0 0'])
})

function createDevices(...labelsById: [deviceId: string, label: string][]) {
  const outputs = labelsById.map(([deviceId, label]) => ({ kind: 'audiooutput', deviceId, label }))
  return Object.assign(new EventTarget(), { outputs, enumerateDevices: async () => structuredClone(outputs) as never })
}

test('a burst of device events reports one change of the default output, and none after the stop', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const devices = createDevices(['default', 'Default - Speakers'])
  const onChange = vi.fn()
  const stop = watchDefaultOutput(onChange, devices)
  const change = async (label: string, thenMs: number) => {
    Object.assign(devices.outputs[0] ?? {}, { label })
    devices.dispatchEvent(new Event('devicechange'))
    await vi.advanceTimersByTimeAsync(thenMs)
  }

  await change('Default - Monitor', 700)
  await change('Default - Headset', 750)
  await change('Default - Headset', 750)
  await change('Default - Speakers', 700)
  stop()
  await vi.runAllTimersAsync()
  expect(onChange.mock.calls).toEqual([[{ from: 'Speakers', to: 'Headset' }]])
})

test('the default output is named without its prefix, or not at all', async () => {
  const forCalls: [string, string] = ['communications', 'Communications - Headset']
  expect(await defaultOutputDeviceName(createDevices(forCalls, ['default', 'Default - Speakers']))).toBe('Speakers')
  expect(await defaultOutputDeviceName(createDevices(forCalls, ['hdmi', 'Monitor']))).toBe('Monitor')
  expect(await defaultOutputDeviceName(createDevices(['default', '']))).toBeNull()
})
