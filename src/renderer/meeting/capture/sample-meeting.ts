import type { MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'

/** Levels that stay at 0 change nothing in the store, so a timer samples too. */
const SAMPLE_EVERY_MS = 2 * SECOND

/** Feeds a sound guard outside React, on a monotonic clock. */
export function sampleMeeting(onSample: (meeting: MeetingState, now: Milliseconds) => void): Unsubscribe {
  const sample = () => onSample(useMeetingStore.getState(), performance.now())
  const timer = setInterval(sample, SAMPLE_EVERY_MS)
  const unsubscribe = useMeetingStore.subscribe(sample)
  return () => {
    clearInterval(timer)
    unsubscribe()
  }
}
