/*
 * Checks who may change the shared recording state and what is left when a page goes away. Two
 * windows take part: one announces a meeting before each test and so owns the capture, the other
 * tries to alter it or listens. The tests combine calls over the bridge with direct calls to the
 * state functions, since both act on the same module-level state.
 */
import { setCurrentUserId } from '@main/session'
import type { FakePage, FakeShell } from '@shell/fake'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { isBusy, isRecording, setFinalizingState, setTrayRecordingFlag } from './is-recording'
import { startRecordingArea } from './serve'
import { getRecordingState, setRecordingState } from './state'

const MEETING = { kind: 'meeting', meetingSessionId: 'm1', title: 'Planning', startedAt: 5 }

let shell: FakeShell
let owner: FakePage
let other: FakePage

beforeEach(async () => {
  shell = installFakeShell()
  owner = shell.openWindow().page
  other = shell.openWindow().page
  onTestFinished(startRecordingArea())
  // The state outlives a test. This drops the previous owner and pause times, and the meeting
  // announced next clears a remembered interruption.
  setRecordingState({ kind: 'none' })
  await owner.call('recording:set-state', MEETING)
})

test('another window can pause a capture and bring its owner forward, but does not take it over', async () => {
  owner.window.minimize()
  // Of this patch only the pause takes effect: kind and start time stay those of the meeting, and
  // the unknown field is dropped.
  await other.call('recording:set-state', { paused: true, kind: 'video', startedAt: '7', extra: 1 })
  expect(await owner.call('recording:get-state')).toEqual({
    ...MEETING,
    paused: true,
    pausedAt: expect.any(Number),
    isOwner: true,
    interrupted: null,
  })
  expect(await owner.call('recording:focus-owner')).toEqual({ focused: false, reason: 'is-self' })
  expect(await other.call('recording:focus-owner')).toEqual({ focused: true })
  expect(owner.window.isMinimized()).toBe(false)
})

test('neither a failed start, a late end of an earlier recording nor nonsense ends it', async () => {
  setTrayRecordingFlag(false)
  // The ended session is m0 while m1 records, so the end is ignored. With m1, further down, it
  // counts even from a page that is not the owner.
  await other.call('recording:set-state', { kind: 'none', endedSessionId: 'm0' })
  await other.call('recording:report-owner-lost')
  expect(await other.call('recording:set-state', 'none')).toEqual({ ok: false, error: 'state must be an object' })
  expect(isRecording()).toBe(true)

  await other.call('recording:set-state', { kind: 'none', endedSessionId: 'm1', title: 'Over' })
  expect(getRecordingState()).toEqual({ kind: 'none' })
})

test.each([
  { reason: 'renderer-navigated', lose: () => owner.emit('navigated', 'a reload') },
  { reason: 'renderer-process-gone', lose: () => owner.emit('crashed') },
  { reason: 'renderer-destroyed', lose: () => owner.window.destroy() },
])('the capture is lost with its page: $reason', async ({ reason, lose }) => {
  setTrayRecordingFlag(true)
  await other.call('recording:subscribe')
  await owner.call('recording:set-state', MEETING)
  expect(shell.sleep.blocked).toEqual(['display', 'system'])
  lose()
  // The tray flag was set too, so losing the page must clear both it and the state before sleep is
  // allowed again.
  expect([isRecording(), shell.sleep.blocked]).toEqual([false, []])
  expect(other.pushed('recording:state-changed').at(-1)).toMatchObject([
    { kind: 'none', interrupted: { ...MEETING, reason } },
  ])

  // A new capture makes its page the owner and forgets the interruption.
  await other.call('recording:set-state', { kind: 'live' })
  expect(await other.call('recording:get-state')).toEqual({ kind: 'live', isOwner: true, interrupted: null })
})

test('after Stop, the computer stays awake until the page has ended its capture', () => {
  setTrayRecordingFlag(true)
  setRecordingState({ kind: 'none' })
  // The state is already none here; the tray flag alone keeps the recording counted.
  expect([isRecording(), shell.sleep.blocked]).toEqual([true, ['display', 'system']])
  setTrayRecordingFlag(false)
  expect([isRecording(), shell.sleep.blocked]).toEqual([false, []])
})

test('pauses are added up, each once, until the next capture', async () => {
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  // One step a second, from 1000 to 7000. The first pause runs from 1000 to 3000, as the repeated
  // true keeps its start, and the second from 5000 to 6000: 2000 + 1000 = 3000. The last one is
  // still open, since 7000.
  for (const paused of [true, true, false, false, true, false, true]) {
    vi.advanceTimersByTime(1000)
    setRecordingState({ paused })
  }
  expect(await other.call('recording:get-state')).toMatchObject({ pausedMs: 3000, pausedAt: 7000 })

  // The total belongs to one start time; changing it from 5 to 7000 starts again from nothing.
  await other.call('recording:set-state', { kind: 'live', startedAt: 7000, paused: false })
  expect(await other.call('recording:get-state')).not.toHaveProperty('pausedMs')
})

test('what a lost capture was is told to its own user only', async () => {
  setCurrentUserId('ada')
  await other.call('recording:subscribe')
  const lastTold = () => other.pushed('recording:state-changed').at(-1)
  owner.emit('crashed')

  setCurrentUserId('ben')
  // The loss is stored with the user of that moment, ada. Changing the user tells the subscribers
  // again, so the last push fits whoever is signed in now.
  expect(lastTold()).toMatchObject([{ interrupted: null }])
  setCurrentUserId('ada')
  expect(lastTold()).toMatchObject([{ interrupted: MEETING }])
})

test('a save counts as running until the page that reported it is gone', () => {
  setRecordingState({ kind: 'none' })
  setFinalizingState({ active: true, percent: 10 }, other)
  setFinalizingState({ active: true, percent: 40 }, owner)
  // The owner reported last and now holds the save, so losing the earlier reporter does not end
  // it.
  other.emit('navigated', 'a reload')
  expect(isBusy()).toBe(true)
  owner.emit('crashed')
  expect(isBusy()).toBe(false)
})

test('a page is told until its last listener has left', async () => {
  const pushesAfter = async (channel: string) => {
    await other.call(channel)
    // Counted after the call, so that only the push caused by the state change is measured.
    const before = other.pushes.length
    setRecordingState({ paused: true })
    return other.pushes.length - before
  }
  await other.call('recording:subscribe')
  // Two subscriptions from one page still give one push, but it takes two unsubscribes to end
  // them.
  expect(await pushesAfter('recording:subscribe')).toBe(1)
  expect(await pushesAfter('recording:unsubscribe')).toBe(1)
  expect(await pushesAfter('recording:unsubscribe')).toBe(0)
})
