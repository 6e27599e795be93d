import { findPostProcessingTarget } from '@renderer/lib/activity/post-processing-target'
import { resolveRecordingReopen } from '@renderer/lib/activity/recording-reopen'
import { desktop } from '@renderer/lib/desktop'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSubscription } from '@renderer/lib/use-subscription'
import { readLocalCaptureKind } from '@renderer/meeting/state/active-meeting'
import { catchEarlyNotes, endEarlyNotes } from '@renderer/meeting/state/early-notes'
import { dropPendingCommand, runLiveCommand } from '@renderer/meeting/state/live-commands'
import { useEffect, useEffectEvent } from 'react'

/** What the tray, the menus, the global shortcut, notifications and links ask of this window. */
export function useMainProcessCommands(): void {
  const goTo = useGoTo()

  const toggleRecording = useEffectEvent(async () => {
    // The sign-in page returns to the address that was asked for, and minutes later nobody expects a recording.
    const mayStart = getCurrentUserId() !== null
    // Whoever starts a meeting this way may type at once.
    if (mayStart && readLocalCaptureKind() === 'none') catchEarlyNotes()
    const { kind, isOwner } = await desktop.recording.getState()
    if (kind !== 'none') endEarlyNotes()
    const openMeetingPage = () => goTo(resolveRecordingReopen(kind).navTarget)
    if (kind === 'none') goTo(mayStart ? '/record?tab=meeting&quicknote=true' : '/record?tab=meeting')
    else if (isOwner) runLiveCommand('stop', { openMeetingPage, addBookmark() {} })
    else await desktop.recording.focusOwner()
  })

  useSubscription(desktop.recording.subscribe, ({ kind }) => kind === 'none' && dropPendingCommand())
  useSubscription(desktop.nav.onNavigateTo, (route) => goTo(route))
  useSubscription(desktop.postProcessing.onNotificationClicked, (job) => {
    void findPostProcessingTarget(job, true).then((path) => goTo(path))
  })
  useEffect(() => {
    // The next listener replaces this one, so there is nothing to remove.
    desktop.tray.onToggleRecording(() => {
      toggleRecording().catch((error) => {
        endEarlyNotes()
        console.warn('[App] the recording toggle failed:', error)
      })
    })
  }, [])
}
