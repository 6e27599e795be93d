import { recorder } from '@bridge/namespaces/recorder'
import { LevelMeter } from '@renderer/lib/audio/levels'
import type { StoredSettings } from '@shared/settings'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { constantNode } from '@test/pages/sound'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { evaluateAudioAcquisition, openScreenSound } from './open'
import { createSilenceGuard, summarizeSourceTotals, tickSilenceGuard } from './silence-guard'
import { readScreenVolumes } from './volumes'
import { watchScreenSound } from './watch'

beforeEach(() => fakeDesktop.handle(recorder.reportAudioHealthEvent, () => true))

const LEVELLED = { targetDb: -20, maxGainDb: 12 }

test.each<{ settings: StoredSettings; system: object; microphone: object }>([
  { settings: {}, system: { gain: 1, leveler: LEVELLED }, microphone: { gain: 1, leveler: { targetDb: -20 } } },
  {
    settings: {
      system_loudness_target_db: '-30',
      system_loudness_max_gain_db: '20',
      screen_recording_auto_balance: 'false',
    },
    system: { leveler: { targetDb: -25, maxGainDb: 15 } },
    microphone: { leveler: null },
  },
  {
    settings: {
      screen_recording_audio_normalize: 'false',
      screen_recording_system_gain_db: '-6',
      screen_recording_system_mic_balance: '5',
    },
    system: { leveler: null, gain: expect.closeTo(0.75, 1) },
    microphone: { leveler: null, gain: 1 },
  },
  { settings: { screen_recording_system_mic_balance: 'loud' }, system: { gain: 1 }, microphone: { gain: 1 } },
  { settings: { screen_recording_system_mic_balance: '-99' }, system: { gain: 1 }, microphone: { gain: 2 } },
])('the settings $settings give the sources their loudness', ({ settings, ...volumes }) => {
  expect(readScreenVolumes(settings)).toMatchObject(volumes)
})

test.each([
  [{ system: true, microphone: true }, { system: true, microphone: false }, ['microphone'], false],
  [{ system: true, microphone: true }, { system: false, microphone: false }, ['system', 'microphone'], true],
  [{ system: false, microphone: false }, { system: false, microphone: false }, [], false],
])('asked for %j and given %j, %j failed', (wanted, acquired, failed, silent) => {
  expect(evaluateAudioAcquisition(wanted, acquired)).toMatchObject({ failed, silent })
})

test('a recording begins only when its sound runs, since a film has no picture from before that', async () => {
  const graph = new FakeCaptureGraph()
  let run = () => {}
  const resume = vi.spyOn(graph.context, 'resume').mockReturnValue(new Promise((resolve) => (run = resolve)))
  const onOpen = vi.fn()
  const wanted = { microphone: true, systemAudio: false }
  const options = { signal: new AbortController().signal, allowEchoDelay: false }
  const opening = openScreenSound(wanted, options, async () => graph).then(onOpen)
  onTestFinished(() => graph.close())
  await expect.poll(() => resume.mock.calls.length).toBe(1)
  expect(onOpen).not.toHaveBeenCalled()
  run()
  await opening
})

test('a silent computer is told after a minute in which somebody talks, and again when it is back', () => {
  const tick = (levels: { mic: number; system: number }[], pausedFrom = Infinity) => {
    let guard = createSilenceGuard()
    const events: object[] = []
    levels.forEach(({ mic, system }, second) => {
      const paused = second >= pausedFrom
      const next = tickSilenceGuard(guard, { nowMs: second * 1000, micRms: mic, systemRms: system, paused })
      guard = next.state
      if (next.event.kind !== 'none') events.push({ second, ...next.event })
    })
    return { events, totals: summarizeSourceTotals(guard) }
  }
  const minute = (mic: number) => Array.from({ length: 62 }, () => ({ mic, system: 0 }))

  const { events, totals } = tick([...minute(0.1), { mic: 0.1, system: 0.03 }])
  expect(events).toEqual([
    { second: 60, kind: 'silent', silentMs: 60_000 },
    { second: 62, kind: 'restored', silentMs: 62_000 },
  ])
  expect(totals).toMatchObject({ micSpeechSec: 62, micMaxDb: -20, systemSignalSec: 1, silentEpisodes: 1 })
  expect(tick(minute(0)).events).toEqual([])
  expect(tick(minute(0.1), 30).events).toEqual([])
})

/** The sources have sound, and the saved stream is silent. */
async function watchDeadOutput(echo: FakeCaptureGraph['echo']) {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const graph = new FakeCaptureGraph(['microphone', 'system'])
  onTestFinished(() => graph.close())
  graph.echo = echo
  graph.setPaused(false)
  const microphone = graph.buses.microphone ?? expect.unreachable()
  constantNode(graph.context, 0.1).connect(microphone)
  const told: object[] = []
  const stop = watchScreenSound({
    graph,
    sessionId: 's1',
    elapsedSeconds: () => performance.now() / 1000,
    callbacks: () => ({ onAudioOutputHealth: (health) => told.push(health) }),
  })
  onTestFinished(stop)
  // The sound itself runs in real time.
  const meter = new LevelMeter(microphone)
  await expect.poll(() => meter.readRms()).toBeCloseTo(0.1)
  return { graph, told }
}

test('a recording that is silent although its sources are not is repaired three times, then given up', async () => {
  const { told } = await watchDeadOutput('on')
  for (let second = 0; second < 30; second++) await vi.advanceTimersByTimeAsync(1000)
  expect(told).toMatchObject([{ status: 'lost' }, { status: 'failed' }])
  const events = fakeDesktop.callsOf(recorder.reportAudioHealthEvent).map(([event]) => event)
  const repairs = events.filter(({ eventType }) => eventType === 'screen_recording_audio_recovery_attempt')
  expect(repairs.map(({ payload }) => payload.steps)).toEqual(['aec-removed', 'plain-mix-rebuilt', 'plain-mix-rebuilt'])
})

test('a source that ends is reported, and a healed canceller once', async () => {
  const { graph } = await watchDeadOutput('on')
  graph.endSource('system')
  for (let fault = 0; fault < 2; fault++) graph.emit('echo-fault', { reason: 'non-finite-input', message: '' })
  graph.emit('echo-fault', { reason: 'processorerror', message: '' })
  const events = fakeDesktop.callsOf(recorder.reportAudioHealthEvent).map(([event]) => event)
  expect(events).toMatchObject([
    { eventType: 'screen_recording_audio_track_ended', severity: 'error', payload: { source: 'system' } },
    { eventType: 'screen_recording_aec_fault', severity: 'warning' },
    { eventType: 'screen_recording_aec_fault', severity: 'error' },
  ])
})
