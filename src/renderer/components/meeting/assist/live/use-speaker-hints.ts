import { applySpeakerHints, areSpeakerHintsDue } from '@renderer/meeting/ai/speaker-hints'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'
import { useEffect, useRef } from 'react'

const CHECK_EVERY_MS = 5 * SECOND

/** Asks once, when enough has been said. Without an answer it asks again after the next Pause or Resume. */
export function useSpeakerHints(): void {
  const status = useMeetingStore((meeting) => meeting.status)
  const hasAttendees = useMeetingStore((meeting) => meeting.attendees.length > 0)
  const hasFired = useRef(false)
  const request = useRef<AbortController>(null)
  useEffect(() => () => request.current?.abort(), [])

  useEffect(() => {
    if (hasFired.current || !isLiveMeetingStatus(status) || !hasAttendees) return
    const timer = setInterval(async () => {
      if (!areSpeakerHintsDue()) return
      clearInterval(timer)
      hasFired.current = true
      request.current = new AbortController()
      hasFired.current = await applySpeakerHints(request.current.signal)
    }, CHECK_EVERY_MS)
    return () => clearInterval(timer)
  }, [status, hasAttendees])
}
