/*
 * Turns changes in two stores and in the save events into short phrases for a polite live region.
 * The listeners are attached once, on mount, and compare each new state with the one before, so
 * that the moment of change speaks and not the state itself. Each change raises a count that
 * serves as the key of the spoken element.
 */
import { useT } from '@renderer/lib/i18n'
import { saveEvents } from '@renderer/meeting/save/events'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import type { MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Unsubscribe } from '@shared/events'
import { useEffect, useState } from 'react'
import { liveWords } from './words'

type Change = 'Started' | 'Paused' | 'Resumed' | 'Stopped' | 'Saved'

/** Tells a screen reader each change of the recording's state. It outlives the meeting's page, which goes at the save. */
export function MeetingAnnouncer() {
  const { t } = useT(liveWords)
  const [last, setLast] = useState<{ change: Change; count: number } | null>(null)
  useEffect(() => onRecordingChange((change) => setLast((last) => ({ change, count: (last?.count ?? 0) + 1 }))), [])
  return (
    <p data-meeting-announcer aria-live="polite" className="sr-only">
      {/* A new element, so that the same words are read a second time. */}
      {last && <span key={last.count}>{t(`liveAnnounce${last.change}`)}</span>}
    </p>
  )
}

function onRecordingChange(tell: (change: Change) => void): Unsubscribe {
  const subscriptions = [
    useMeetingStore.subscribe((meeting, before) => {
      if (meeting.status === 'paused' && before.status !== 'paused') tell('Paused')
      // A start with awaitingCapture still true stays silent. When that flag falls, the status
      // before was already 'recording', so this tells 'Started'; coming out of 'paused' it tells
      // 'Resumed'.
      if (isRecording(meeting) && !isRecording(before)) tell(before.status === 'paused' ? 'Resumed' : 'Started')
    }),
    useMeetingSession.subscribe(({ stoppedAt }, before) => {
      if (stoppedAt !== null && before.stoppedAt === null) tell('Stopped')
    }),
    saveEvents.on('save-event', (event) => {
      // An upload that completes with nothingSaved set is not told as saved.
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
