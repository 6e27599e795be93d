/*
 * Tests how local transcriptions are counted, when idle listeners are called, and what pauses
 * meeting detection.
 */
import { setRecordingState } from '@main/recording/state'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LocalTranscriptionActivity, startActivity } from './activity'

test('every idle listener is called once, when the last transcription ends', () => {
  const activity = new LocalTranscriptionActivity()
  const onIdle = vi.fn()
  // Registered first, so that its error would keep the second listener from being called if it
  // were not caught.
  activity.onLocalTranscriptionIdle(() => expect.unreachable('a listener that throws'))
  activity.onLocalTranscriptionIdle(onIdle)
  activity.beginLocalTranscription()
  activity.beginLocalTranscription({ live: true })
  activity.endLocalTranscription({ live: true })
  // Two were begun and the live one has ended: one is still active, but none of them live.
  expect([activity.isLocalTranscriptionActive(), activity.isLiveLocalTranscriptionActive()]).toEqual([true, false])
  expect(onIdle).not.toHaveBeenCalled()
  activity.endLocalTranscription()
  // One end more than was begun; it must not call the listeners a second time.
  activity.endLocalTranscription()
  expect(onIdle).toHaveBeenCalledOnce()
  activity.beginLocalTranscription()
  expect(activity.isMeetingDetectionPollPaused()).toBe(true)
})

test.each([
  { kind: 'screen', isPaused: true },
  { kind: 'meeting', isPaused: false },
] as const)('meeting detection is paused during a $kind recording: $isPaused', ({ kind, isPaused }) => {
  installFakeShell()
  const activity = startActivity()
  setRecordingState({ kind })
  // The recording state is shared beyond this test, so it is set back for the next one.
  onTestFinished(() => void setRecordingState({ kind: 'none' }))
  expect(activity.isMeetingDetectionPollPaused()).toBe(isPaused)
})
