/*
 * Drives the pause timer through its bridge channels, with a fake shell and fake time. A shared
 * setup opens two windows and subscribes one of them, so the tests read the sequence of states
 * from what was pushed to that page. Time has to be faked before the first pause sets its timers.
 */
import type { SmartPauseSnapshot } from '@bridge/namespaces/smart-pause'
import { MINUTE } from '@shared/time/durations'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { setRecordingState } from '../state'
import { startSmartPause } from './start'

/**
 * The finalise limit keeps its default of 60 minutes. A user's pause therefore waits for
 * confirmation at minute 2, terminates at 5 and is finalised at 65, which is why the cases stop at
 * 64.9 and 65.
 */
const SETTINGS = { pausedGraceMin: 2, pausedIdleTerminateMin: 5 }
const WAITING = 'PAUSED_WAITING_CONFIRMATION'
const TERMINATED = ['TERMINATING', 'PAUSED_TERMINATED']

async function setUp() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const shell = installFakeShell()
  const [page, bystander] = [shell.openWindow().page, shell.openWindow().page]
  onTestFinished(startSmartPause())
  await page.call('smart-pause:subscribe')
  const start = (trigger: string, settings?: unknown) =>
    page.call('smart-pause:start', { trigger, sessionId: 's', streamingSessionId: 'stream', settings })
  const states = () =>
    page.pushed('smart-pause:state-changed').map(([snapshot]) => (snapshot as SmartPauseSnapshot).state)
  return { page, bystander, start, states }
}

/** A number is a wait in minutes. */
test.each([
  { steps: ['user', 1.9], states: ['PAUSED'] },
  { steps: ['idle', 0.01], states: ['PAUSED', WAITING] },
  { steps: ['user', 64.9], states: ['PAUSED', WAITING, ...TERMINATED] },
  {
    steps: ['user', 65, 'resume', 'confirm', 'terminate'],
    states: ['PAUSED', WAITING, ...TERMINATED, 'AUTO_FINALIZED'],
  },
  { steps: ['user', 1, 'resume', 'resume', 999], states: ['PAUSED', 'RECORDING'] },
  { steps: ['user', 4, 'confirm', 4.9], states: ['PAUSED', WAITING, 'PAUSED', WAITING] },
  { steps: ['user', 'terminate', 'resume', 999], states: ['PAUSED', ...TERMINATED] },
  { steps: ['user', 'terminate', 59, 'user', 1.9], states: ['PAUSED', ...TERMINATED, 'PAUSED'] },
])('$steps', async ({ steps, states: expected }) => {
  const { page, bystander, start, states } = await setUp()
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step * MINUTE)
    else if (step === 'user' || step === 'idle') await start(step, SETTINGS)
    else await page.call(`smart-pause:${step}`, 'a reason')
  }
  // The second window has not subscribed, so it must receive nothing.
  expect([states(), bystander.pushes]).toEqual([expected, []])
})

test('settings stay in force, and unusable ones never reach a timer', async () => {
  const { start, states } = await setUp()
  // This is far beyond the longest timer delay. It is capped at 2 ** 31 - 1 ms, about 35,791
  // minutes, so 999 minutes do not reach it.
  await start('user', { pausedGraceMin: 1e9, pausedIdleTerminateMin: 1e9 })
  expect(
    await start('user', { pausedGraceMin: '5', pausedIdleTerminateMin: 0, pausedTerminatedFinalizeMin: 30 }),
  ).toMatchObject({
    streamingSessionId: 'stream',
    settings: { pausedGraceMin: 1e9, pausedIdleTerminateMin: 1e9, pausedTerminatedFinalizeMin: 30 },
  })
  vi.advanceTimersByTime(999 * MINUTE)
  expect(states()).toEqual(['PAUSED', 'PAUSED'])
})

test('a pause ends with the page that recorded', async () => {
  const { bystander, start, states } = await setUp()
  // Passing the page with a kind makes it the owner, although the other page starts the pause.
  setRecordingState({ kind: 'live' }, bystander)
  await start('user')
  bystander.emit('crashed')
  // Well past the default limits, so a timer left running would add another state.
  vi.advanceTimersByTime(999 * MINUTE)
  expect(states()).toEqual(['PAUSED', 'RECORDING'])
})
