import { Announcer } from '@renderer/components/ui/Announcer'
import type { VoiceCard } from '@renderer/components/voice/conversation/VoiceCards'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useSubscription } from '@renderer/lib/use-subscription'
import { saveEvents } from '@renderer/meeting/save/events'
import { forgetNotesOfDeletedRecordings } from '@renderer/meeting/save/unsent-notes'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { followedSaveSessionIds } from '@renderer/meeting/state/meeting-page'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { forgetStrayNames } from '@renderer/meeting/state/stored-names'
import type { Unsubscribe } from '@shared/events'
import { lazy, Suspense, useEffect, useState } from 'react'
import { liveWords } from './words'

// It brings the recorders' code, which a window without a meeting does not need.
const CaptureStrips = lazy(() => import('./banners/CaptureStrips'))

const LiveRecordingStrips = lazy(() => import('./banners/LiveRecordingStrips'))

const VoiceCards = lazy(() => import('@renderer/components/voice/conversation/VoiceCards'))

const FloatingRecorderPublisher = lazy(() => import('./FloatingRecorderPublisher'))

/** What the person must learn of a meeting or a live recording on whatever page they are. Mounted above the routed page. */
export default function MeetingHosts() {
  const isLive = useMeetingStore(({ status }) => isLiveMeetingStatus(status))
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const isLiveRecording = useScreenRecordingStore(({ globalRecordingMode }) => globalRecordingMode === 'live')
  useEffect(() => {
    void forgetStrayNames()
    void forgetNotesOfDeletedRecordings()
  }, [])
  return (
    <>
      <Suspense>{isLive && <CaptureStrips key={meetingSessionId} />}</Suspense>
      <Suspense>{isLiveRecording && <LiveRecordingStrips />}</Suspense>
      <Suspense>{isLive && !IS_NOTES_PANEL_WINDOW && <FloatingRecorderPublisher />}</Suspense>
      <CaptionsVoiceCards />
      <MeetingAnnouncer />
    </>
  )
}

/** Whoever sits before the captions is asked from there whether their voice may be kept. */
function CaptionsVoiceCards() {
  const isOnCall = useMeetingStore((meeting) => meeting.source === 'both')
  const askOwner = useMeetingStore(({ liveVoices }) => !liveVoices?.speakers.some(({ you }) => you))
  const [card, setCard] = useState<VoiceCard | null>()
  useSubscription(desktop.liveCaptions.onRememberVoice, () => setCard({ name: 'met-in-person' }))
  // Once opened it stays, so that it can fade out.
  if (card === undefined) return null
  return (
    <Suspense>
      <VoiceCards card={card} isOnCall={isOnCall} askOwner={askOwner} onCardChange={setCard} />
    </Suspense>
  )
}

type Change = 'Started' | 'Paused' | 'Resumed' | 'Stopped' | 'Saved'

/** Tells a screen reader each change of the recording's state. It outlives the meeting's page, which goes at the save. */
function MeetingAnnouncer() {
  const { t } = useT(liveWords)
  return (
    <Announcer data-meeting-announcer subscribe={onRecordingChange}>
      {(change) => t(`liveAnnounce${change}`)}
    </Announcer>
  )
}

function onRecordingChange(tell: (change: Change) => void): Unsubscribe {
  const subscriptions = [
    useMeetingStore.subscribe((meeting, before) => {
      if (meeting.status === 'paused' && before.status !== 'paused') tell('Paused')
      if (isRecording(meeting) && !isRecording(before)) tell(before.status === 'paused' ? 'Resumed' : 'Started')
    }),
    useMeetingSession.subscribe(({ stoppedAt }, before) => {
      if (stoppedAt !== null && before.stoppedAt === null) tell('Stopped')
    }),
    saveEvents.on('save-event', (event) => {
      // A start takes up old saves again, most of them only for their notes.
      if (!followedSaveSessionIds.has(event.sessionId)) return
      if (event.type === 'upload-stored' || (event.type === 'upload-complete' && !event.nothingSaved)) tell('Saved')
    }),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}

function isRecording({ status, awaitingCapture }: MeetingState): boolean {
  return status === 'recording' && !awaitingCapture
}
