import { IS_NOTES_PANEL_WINDOW, NOTES_PANEL_ROUTE } from '@renderer/lib/navigation/notes-panel'
import { hardDeleteDiscard, preserveDiscard, undoDiscard } from '@renderer/meeting/session/discard'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { registerMeetingPage } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect } from 'react'
import { Navigate, useLocation } from 'react-router'
import { DiscardUndoToast } from './exit/DiscardUndoToast'
import { LiveMeeting } from './LiveMeeting'
import { useSaveNotices } from './notices/use-save-notices'
import { PostEnhancementView } from './saved/PostEnhancementView'
import { SaveFailedView } from './saved/SaveFailedView'
import { SavingView } from './saved/SavingView'

/**
 * The meeting in this window's store, from its start to its end. Give it the session's id as its `key`. On the Record
 * page Stop leads to the reader; the notes panel has the Stop menu, and stays for the enhanced notes.
 */
export function MeetingNotesApp() {
  const isPanel = useLocation().pathname === NOTES_PANEL_ROUTE
  const hasStarted = useMeetingStore((meeting) => !meeting.awaitingCapture)
  const isStopped = useMeetingSession((session) => session.stoppedAt !== null)

  useEffect(registerMeetingPage, [])
  useEffect(() => () => void preserveDiscard(), [])
  useSaveNotices(isPanel)

  // Not earlier, because a start that fails is explained on the Record page.
  if (IS_NOTES_PANEL_WINDOW && !isPanel && hasStarted) return <Navigate replace to={NOTES_PANEL_ROUTE} />
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <MeetingView isPanel={isPanel} isStopped={isStopped} />
    </div>
  )
}

function MeetingView({ isPanel, isStopped }: { isPanel: boolean; isStopped: boolean }) {
  const status = useMeetingStore((meeting) => meeting.status)
  const isDiscarding = useMeetingSession((session) => session.isDiscarding)
  if (status === 'idle') return null
  if (status === 'error') return <SaveFailedView />
  // Without the editor, whose autosave would bring deleted notes back.
  if (isDiscarding) return <DiscardUndoToast onUndo={undoDiscard} onHardDelete={hardDeleteDiscard} />
  if (!isPanel) return isStopped ? <SavingView /> : <LiveMeeting isPanel={false} />
  return status === 'enhancing' || status === 'completed' ? <PostEnhancementView /> : <LiveMeeting isPanel />
}
