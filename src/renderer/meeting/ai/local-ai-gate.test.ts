/*
 * Checks how raw error texts become one of a few reasons, and when the person is warned that
 * on-device AI could not run. The warning test is one long sequence: the gate remembers the warned
 * meeting and the Stay local choice in module variables, so each step builds on the one before.
 */
import { offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { settings } from '@bridge/namespaces/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { setLiveLocalMeetingQuiet } from '@renderer/meeting/state/quiet-meeting'
import { MODEL_NOT_READY } from '@shared/failure-texts'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { type ToastT, toast } from 'sonner'
import { expect, test } from 'vitest'
import { classifyLocalAiFailureReason, resolveLocalAiFailureReason } from './failure-reason'
import { declineCloudFallbackPersistently, resetForSession, surfaceLocalAiUnavailable } from './local-ai-gate'

// Several texts fit more than one pattern, so the order of the patterns decides.
// 'WorkerLoadTimeoutError: timed out' also fits the plain time-out, but loading is tested earlier.
test.each([
  ['Queue paused while local recording runs', 'on-device AI paused while recording locally'],
  ['ErrorOutOfDeviceMemory: out of memory', 'not enough VRAM'],
  ['Model is not ready on disk', 'no model installed'],
  [MODEL_NOT_READY, 'no model installed'],
  ['WorkerLoadTimeoutError: timed out', 'on-device model could not finish loading'],
  ['The request timed out', 'on-device AI timed out'],
  ['aborted', 'on-device AI was interrupted'],
  ['', 'engine error'],
])('"%s" reads "%s", also when it is classified again', (error, reason) => {
  // Reasons are classified again when they are passed on to the warning, so each must map to
  // itself.
  expect([error, reason].map(classifyLocalAiFailureReason)).toEqual([reason, reason])
})

test('an error that tells nothing is explained by the last failure to load', async () => {
  // No load failure is on record yet, so the unknown error keeps its general reason.
  expect(await resolveLocalAiFailureReason('exit 1')).toBe('engine error')
  fakeDesktop.handle(offlineTranscribe.llmLastLoadFailure, () => ({ message: 'failed to allocate' }) as never)
  expect(await resolveLocalAiFailureReason('exit 1')).toBe('not enough VRAM')
})

test('the warning comes once for each meeting and not on the quiet page; Stay local holds even when it is not stored', async () => {
  const shown = () => (toast.getToasts() as ToastT[]).map(({ title, description }) => `${title}: ${description}`)
  const start = (meetingSessionId: string) => {
    useMeetingStore.setState({ meetingSessionId, isOfflineMode: true })
    resetForSession(meetingSessionId)
  }
  start('first')
  setLiveLocalMeetingQuiet(true)
  // The quiet page returns before the meeting is marked as warned. Otherwise the warning below
  // would never come.
  surfaceLocalAiUnavailable('no model')
  expect(shown()).toEqual([])

  setLiveLocalMeetingQuiet(false)
  surfaceLocalAiUnavailable('out of memory')
  // Same meeting, so this call changes nothing and the toast keeps the first reason.
  surfaceLocalAiUnavailable('no model')
  expect(shown()).toEqual([
    'On-device AI unavailable: Reason: not enough VRAM. This meeting was not sent to cloud AI.',
    expect.stringContaining('Nothing is sent to the cloud'),
  ])

  // The write is refused, so only the variable of this run can carry the choice into the second
  // meeting.
  fakeDesktop.handle(settings.set, () => Promise.reject(new Error('The disk is full')))
  declineCloudFallbackPersistently()
  await expect.poll(() => fakeDesktop.callsOf(settings.set)).toEqual([['local_mode_cloud_fallback_declined', 'true']])
  start('second')
  surfaceLocalAiUnavailable('no model')
  // The warning now has its declined wording, and the settings notice is not offered again. The
  // second toast is the confirmation from the decline, which a new meeting does not dismiss.
  expect(shown()).toEqual([
    expect.stringContaining('Staying local per your saved choice'),
    expect.stringMatching(/^Staying local: /),
  ])
})
