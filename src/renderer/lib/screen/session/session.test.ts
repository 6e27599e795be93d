import { notifications } from '@bridge/namespaces/notifications'
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { recorder } from '@bridge/namespaces/recorder'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useUploadStore } from '@renderer/lib/upload/store'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { watchToasts } from '@test/pages/toasts'
import { toast } from 'sonner'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { watchDiskSpace } from './disk-space'
import { screenSessionAlreadySaved, sessionOpenTarget } from './stored-sessions'
import { clearScreenWarnings, useScreenWarningsStore, warningCallbacks } from './warnings'

type Row = Pick<RecordingSessionRow, 'status' | 'recording_type' | 'transcript_id'>

test.each<{ row: Partial<Row>; opens: string | null }>([
  { row: { transcript_id: 'oc1-7' }, opens: '/transcript/local/oc1-7' },
  { row: { transcript_id: 'local-staging:oc1-7' }, opens: '/transcript/local/oc1-7' },
  { row: { status: 'uploaded', transcript_id: 't1' }, opens: '/transcripts/t1' },
  { row: {}, opens: '/screen-editor/s1' },
  { row: { recording_type: 'live' }, opens: null },
  { row: { status: 'failed', transcript_id: 't1' }, opens: null },
])('$row opens $opens', ({ row, opens }) => {
  const stopped = { session_id: 's1', status: 'stopped', recording_type: 'screen', transcript_id: null } as const
  expect(sessionOpenTarget({ ...stopped, ...row })).toBe(opens)
})

test.each([
  { given: { upload: 'pending' }, isSaved: true },
  { given: { upload: 'failed' }, isSaved: false },
  { given: { row: 'uploaded' }, isSaved: true },
  { given: { row: 'stopped' }, isSaved: false },
  { given: { row: 'unreadable', job: true }, isSaved: true },
  { given: { job: true, path: null }, isSaved: false },
])('with $given the last recording counts as saved: $isSaved', async ({ given, isSaved }) => {
  const { upload, row, job, path = '/s1.webm' } = given as Record<string, string | null | undefined>
  useUploadStore.setState({ queue: upload ? [{ sessionId: 's1', status: upload } as never] : [] })
  onTestFinished(() => useUploadStore.setState({ queue: [] }))
  fakeDesktop.handle(recorder.getSessions, () => {
    if (row === 'unreadable') throw new Error('locked')
    return row ? [{ session_id: 's1', status: row } as never] : []
  })
  fakeDesktop.handle(offlineHub.savedJobForRecording, () => (job ? ({} as never) : null))
  expect(await screenSessionAlreadySaved('s1', path)).toBe(isSaved)
})

test.each([
  { free: 'enough', freeBytes: 3e9, told: [] },
  { free: 'little', freeBytes: 1e9, told: ['low'] },
  { free: 'next to no', freeBytes: 1e8, told: ['full'] },
  { free: 'an unknown', freeBytes: -1, told: [] },
])('$free room on the disk tells a recording: $told', async ({ freeBytes, told }) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  useScreenRecordingStore.getState().setDiskSpace(5, false)
  fakeDesktop.handle(recorder.getDiskSpace, () => ({
    ...{ freeBytes, freeGB: freeBytes / 1e9 },
    low: freeBytes >= 0 && freeBytes < 2e9,
  }))
  const heard: string[] = []
  onTestFinished(watchDiskSpace({ onLow: () => heard.push('low'), onFull: () => heard.push('full') }))
  vi.advanceTimersByTime(30_000)
  await vi.waitFor(() => expect(useScreenRecordingStore.getState().diskSpaceFreeGB).toBe(freeBytes / 1e9))
  expect(heard).toEqual(told)
})

describe('warnings', () => {
  const window = { resolvedFrom: 'window-rect', displayLabel: 'DISPLAY 2', discardedVideoSeconds: 0 } as const
  test.each([
    {
      warn: () => warningCallbacks.onWindowCaptureFallback?.({ ...window, reason: 'capture-failed' }),
      says: /The window could not be recorded, so DISPLAY 2 is recorded, the screen .* can be seen\.$/,
    },
    {
      warn: () =>
        warningCallbacks.onWindowCaptureFallback?.({
          reason: 'black-frames',
          resolvedFrom: 'window-rect-approx',
          displayLabel: '',
          discardedVideoSeconds: 4.4,
        }),
      says: /only a black picture, so the screen nearest to the window .* The first 4 seconds have no picture\.$/,
    },
    {
      warn: () =>
        warningCallbacks.onMacEncoderBlackFallback?.({ videoStartLagSeconds: 0.3, gpuReason: '', gpuVideoEncode: '' }),
      says: /The first 1 second have none\.$/,
    },
    {
      warn: () =>
        warningCallbacks.onAudioSourceDegraded?.({
          requested: ['system', 'microphone'],
          captured: ['microphone'],
          failed: ['system'],
          silent: false,
        }),
      says: /^warning: The computer’s sound is not being recorded\. Your microphone is recorded\./,
    },
    {
      warn: () =>
        warningCallbacks.onAudioSourceDegraded?.({
          requested: ['system', 'microphone'],
          captured: ['system'],
          failed: ['microphone'],
          silent: false,
        }),
      says: /^warning: Your microphone is not being recorded\. The computer’s sound is still recorded\. Connect/,
    },
  ])('$says', ({ warn, says }) => {
    const toasts = watchToasts()
    warn()
    expect(toasts()).toEqual([expect.stringMatching(says)])
  })

  test('a microphone that joins after the start ends its own warning, not the one about the computer’s sound', () => {
    toast.dismiss()
    const missing = { requested: ['system' as const, 'microphone' as const], silent: false }
    warningCallbacks.onAudioSourceDegraded?.({ ...missing, captured: ['microphone'], failed: ['system'] })
    warningCallbacks.onAudioSourceDegraded?.({ ...missing, captured: ['system'], failed: ['microphone'] })
    warningCallbacks.onAudioSourceRestored?.()
    expect(toast.getToasts()).toMatchObject([{ title: 'The computer’s sound is not being recorded' }])
  })

  test('a recording without any sound has a banner that stays', () => {
    const toasts = watchToasts()
    onTestFinished(clearScreenWarnings)
    const both = ['system', 'microphone'] as const
    warningCallbacks.onAudioSourceDegraded?.({ requested: [...both], captured: [], failed: [...both], silent: true })
    expect(useScreenWarningsStore.getState().noSound?.title).toMatch(/^Neither your microphone nor/)
    expect(toasts()).toEqual([])
  })

  test('a microphone that is lost later is also told outside the application, until it is back', () => {
    fakeDesktop.handle(notifications.show, () => {})
    useScreenRecordingStore.setState({ phase: 'recording' })
    onTestFinished(() => useScreenRecordingStore.setState({ phase: 'idle' }))
    const lost = { requested: ['microphone' as const], failed: ['microphone' as const] }
    warningCallbacks.onAudioSourceDegraded?.({ ...lost, captured: ['system'], silent: false })
    warningCallbacks.onAudioSourceDegraded?.({ ...lost, captured: [], silent: true })
    expect(useScreenWarningsStore.getState().noSound?.title).toMatch(/No sound is being recorded\.$/)
    const title = 'Your microphone is not being recorded'
    expect(fakeDesktop.callsOf(notifications.show)).toEqual([
      [title, expect.stringMatching(/your voice is recorded again\.$/), { navigate: '/record?tab=screen' }],
      [title, expect.any(String), { navigate: '/record?tab=screen' }],
    ])
    warningCallbacks.onAudioSourceRestored?.()
    expect(useScreenWarningsStore.getState().noSound).toBeNull()
  })

  test('lost sound is also told outside the application, until it is back', () => {
    fakeDesktop.handle(notifications.show, () => {})
    onTestFinished(clearScreenWarnings)
    for (const status of ['lost', 'recovered'] as const) {
      warningCallbacks.onAudioOutputHealth?.({ status, lostAtSeconds: 3725 })
    }
    expect(fakeDesktop.callsOf(notifications.show)).toEqual([
      ['No sound since 1:02:05', expect.any(String), { navigate: '/record?tab=screen' }],
    ])
    expect(useScreenWarningsStore.getState().lostSound?.body).toMatch(/^The sound is back/)
  })
})
