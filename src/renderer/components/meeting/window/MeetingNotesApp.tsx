import { Spinner } from '@renderer/components/ui/Spinner'
import { IS_NOTES_PANEL_WINDOW, NOTES_ROUTE } from '@renderer/lib/navigation/notes-panel'
import { saveEvents } from '@renderer/meeting/save/events'
import {
  showEnhancedSaveFailedToast,
  showEnhanceFailedToast,
  showStoredNotTranscribedToast,
} from '@renderer/meeting/save/notices'
import { isCurrentMeeting, useMeetingSession } from '@renderer/meeting/session/session-store'
import { followedSaveSessionIds, keepForNotesPage, registerMeetingPage } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect } from 'react'
import { Navigate, useLocation } from 'react-router'
import { LiveMeeting } from './LiveMeeting'
import { PostEnhancementView } from './saved/PostEnhancementView'
import { SaveFailedView } from './saved/SaveFailedView'
import { SavingView } from './saved/SavingView'

/**
 * The meeting in this window's store, from its start to its end. Give it the session's id as its `key`. On the Record
 * page Stop leads to the reader; the notes page has the Stop menu, and stays for the enhanced notes.
 */
export function MeetingNotesApp() {
  const isNotesPage = useLocation().pathname === NOTES_ROUTE
  const hasStarted = useMeetingStore((meeting) => !meeting.awaitingCapture)
  const isStopped = useMeetingSession((session) => session.stoppedAt !== null)

  useEffect(registerMeetingPage, [])
  useEffect(() => {
    if (isNotesPage && isStopped) keepForNotesPage(useMeetingStore.getState().meetingSessionId)
  }, [isNotesPage, isStopped])
  useSaveNotices(isNotesPage)

  // Not earlier, because a start that fails is explained on the Record page.
  if (IS_NOTES_PANEL_WINDOW && !isNotesPage && hasStarted) return <Navigate replace to={NOTES_ROUTE} />
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <MeetingView isNotesPage={isNotesPage} isStopped={isStopped} />
    </div>
  )
}

function MeetingView({ isNotesPage, isStopped }: { isNotesPage: boolean; isStopped: boolean }) {
  const status = useMeetingStore((meeting) => meeting.status)
  const isDiscarding = useMeetingSession((session) => session.isDiscarding)
  if (status === 'idle') return null
  if (status === 'error') return <SaveFailedView />
  // Without the editor, whose autosave would bring deleted notes back.
  if (isDiscarding) return <Spinner className="m-auto text-tx2" />
  if (!isNotesPage) return isStopped ? <SavingView /> : <LiveMeeting isNotesPage={false} />
  return status === 'enhancing' || status === 'completed' ? <PostEnhancementView /> : <LiveMeeting isNotesPage />
}

/** The toasts of this meeting's save and of earlier ones that still run. A failed upload has the frame's banner. */
function useSaveNotices(asksAfterFailedEnhancement: boolean): void {
  useEffect(
    () =>
      saveEvents.on('save-event', (event) => {
        if (!followedSaveSessionIds.has(event.sessionId)) return
        if (event.type === 'upload-stored') showStoredNotTranscribedToast()
        if (event.type === 'enhance-save-failed') showEnhancedSaveFailedToast()
        if (event.type !== 'enhance-failed') return
        const isAsked = asksAfterFailedEnhancement && isCurrentMeeting(event.sessionId) && !event.isFinal
        if (!isAsked) showEnhanceFailedToast(event)
      }),
    [asksAfterFailedEnhancement],
  )
}
