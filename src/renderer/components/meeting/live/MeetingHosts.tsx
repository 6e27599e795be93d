import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { lazy, Suspense } from 'react'
import { MeetingAnnouncer } from './MeetingAnnouncer'

// It brings the recorders' code, which a window without a meeting does not need.
const CaptureStrips = lazy(() => import('./banners/CaptureStrips'))

/** What the person must learn of a meeting on whatever page they are. Mounted above the routed page. */
export default function MeetingHosts() {
  const isLive = useMeetingStore(({ status }) => isLiveMeetingStatus(status))
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  return (
    <>
      <Suspense>{isLive && <CaptureStrips key={meetingSessionId} />}</Suspense>
      <MeetingAnnouncer />
    </>
  )
}
