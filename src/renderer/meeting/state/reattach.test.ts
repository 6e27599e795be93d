/*
 * Plays a window that has to find its way back to a recording known to the main process. Handlers
 * on the fake desktop give the main process's answers, and the shared stores hold what this window
 * captures itself. The first two tables cover going back on request and the decision for a
 * mounting page; the last two tests run the hook, whose answer comes after the mount.
 */
import { panelFocus } from '@bridge/namespaces/notes-panel'
import { type MainStatePayload, recording } from '@bridge/namespaces/recording'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { renderHook } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MEETING_PAGE_ROUTE, reattachToActiveMeeting } from './active-meeting'
import { useMeetingStore } from './meeting-store'
import { resolveMountReattach, useMountReattach } from './mount-reattach'

/**
 * Rows spread over this and name only what differs: `{ kind: 'live' }` also means not the owner
 * and nothing interrupted.
 */
const IDLE: MainStatePayload = { kind: 'none', isOwner: false, interrupted: null }
const interrupted = { kind: 'meeting', interruptedAt: 1, reason: 'renderer-navigated' } as const

// The rows go down a chain of fallbacks. Empty steps mean that nothing was reopened and no page
// was opened, so the second row shows a focused panel sparing the page even with a meeting here.
test.each([
  { name: 'the owner takes the focus', owner: true, panel: true, here: false, reopens: true, steps: [] },
  { name: 'the panel takes the focus', owner: false, panel: true, here: true, reopens: true, steps: [] },
  { name: 'it runs here', owner: false, panel: false, here: true, reopens: true, steps: [MEETING_PAGE_ROUTE] },
  { name: 'a panel opens', owner: false, panel: false, here: false, reopens: true, steps: ['reopen'] },
  {
    name: 'none opens',
    owner: false,
    panel: false,
    here: false,
    reopens: false,
    steps: ['reopen', MEETING_PAGE_ROUTE],
  },
])('going back to the meeting: $name', async ({ owner, panel, here, reopens, steps }) => {
  // Both ways out write to this one list, so the comparison also checks their order: the last row
  // tries the panel before the page.
  const taken: string[] = []
  useMeetingStore.setState({ status: here ? 'recording' : 'idle' })
  onTestFinished(useMeetingStore.getState().reset)
  fakeDesktop.handle(recording.getState, () => ({ ...IDLE, kind: 'meeting' as const }))
  if (owner) fakeDesktop.handle(recording.focusOwner, () => ({ focused: true as const }))
  fakeDesktop.handle(panelFocus.focusPanel, () => ({ focused: panel }))
  fakeDesktop.handle(panelFocus.reopenPanel, () => {
    taken.push('reopen')
    return reopens ? ({ opened: true } as const) : ({ opened: false, reason: 'owner-window-alive' } as const)
  })
  await reattachToActiveMeeting((route) => taken.push(route))
  expect(taken).toEqual(steps)
})

test.each([
  { main: { kind: 'meeting', isOwner: true }, localKind: 'meeting', reason: 'local-matches-main' },
  { main: { kind: 'live' }, localKind: 'none', reason: 'other-window-owns-non-meeting' },
  { main: { kind: 'meeting' }, localKind: 'screen', reason: 'local-capture-active' },
  { main: { kind: 'meeting' }, localKind: 'none', reason: 'meeting-live-in-another-window' },
  { main: { interrupted }, localKind: 'live', reason: 'stale-interruption-superseded' },
  { main: { interrupted }, localKind: 'none', reason: 'main-reported' },
  { main: {}, localKind: 'none', reason: 'no-recording' },
] as const)('a page that mounts: $reason', ({ main, localKind, reason }) => {
  expect(resolveMountReattach({ main: { ...IDLE, ...main }, localKind, now: 5 }).reason).toBe(reason)
})

test('an owner that has lost its capture tells the person and the main process', async () => {
  const reportOwnerLost = vi.fn()
  fakeDesktop.handle(recording.getState, () => ({ ...IDLE, kind: 'meeting' as const, isOwner: true, title: 'Review' }))
  fakeDesktop.handle(recording.reportOwnerLost, reportOwnerLost)
  const { result } = renderHook(useMountReattach)
  await expect.poll(() => result.current).toMatchObject({ title: 'Review', reason: 'owner-store-empty' })
  expect(reportOwnerLost).toHaveBeenCalledOnce()
})

// The store changes between the question and its answer. By then it is as empty as that of a lost
// owner, and only what it held earlier tells the two apart.
test('a page that opens just as a screen recording is stopped does not take it for lost', async () => {
  const reportOwnerLost = vi.fn()
  onTestFinished(useScreenRecordingStore.getState().reset)
  useScreenRecordingStore.setState({ globalRecordingMode: 'screen', phase: 'recording' })
  const answered = vi.fn()
  fakeDesktop.handle(recording.getState, () => {
    // The main process hears of the end a moment later.
    useScreenRecordingStore.setState({ globalRecordingMode: 'none', phase: 'processing' })
    // The timer fires in a later task than the return, so the poll below cannot end before the
    // question was asked. Without that wait, the check for no report could pass because nothing
    // had happened yet.
    setTimeout(answered)
    return { ...IDLE, kind: 'screen' as const, isOwner: true }
  })
  fakeDesktop.handle(recording.reportOwnerLost, reportOwnerLost)
  const { result } = renderHook(useMountReattach)
  await expect.poll(() => answered.mock.calls).toHaveLength(1)
  expect([result.current, reportOwnerLost.mock.calls]).toEqual([null, []])
})
