import { expect, test, vi } from 'vitest'
import { LocalTranscriptionActivity } from './activity'

test('every idle listener is called once, when the last transcription ends', () => {
  const activity = new LocalTranscriptionActivity()
  const onIdle = vi.fn()
  activity.onLocalTranscriptionIdle(() => expect.unreachable('a listener that throws'))
  activity.onLocalTranscriptionIdle(onIdle)
  activity.beginLocalTranscription()
  activity.beginLocalTranscription({ live: true })
  activity.endLocalTranscription({ live: true })
  expect([activity.isLocalTranscriptionActive(), activity.isLiveLocalTranscriptionActive()]).toEqual([true, false])
  expect(onIdle).not.toHaveBeenCalled()
  activity.endLocalTranscription()
  activity.endLocalTranscription()
  expect(onIdle).toHaveBeenCalledOnce()
  activity.beginLocalTranscription()
  expect(activity.isMeetingDetectionPollPaused()).toBe(true)
})
