import type { RecordingKind } from '@bridge/namespaces/recording'
import { useGoFromOutside } from '@renderer/components/meeting/use-go-from-outside'
import { isWritingInDialog } from '@renderer/components/ui/use-leave-question'
import { findPostProcessingTarget } from '@renderer/lib/activity/post-processing-target'
import { resolveRecordingReopen } from '@renderer/lib/activity/recording-reopen'
import { desktop } from '@renderer/lib/desktop'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useSubscription } from '@renderer/lib/use-subscription'
import { readLocalCaptureKind } from '@renderer/meeting/state/active-meeting'
import { catchEarlyNotes, endEarlyNotes } from '@renderer/meeting/state/early-notes'
import { dropPendingCommand, runLiveCommand } from '@renderer/meeting/state/live-commands'
import { useEffect, useEffectEvent } from 'react'

/** Whoever presses Stop believes that nothing is recorded from then on, so no question comes first. */
async function stopBesideDialog(kind: RecordingKind): Promise<void> {
  // They bring the recorders' code.
  if (kind === 'meeting') await (await import('@renderer/meeting/session/stop-meeting')).handleStopAndEnhance()
  if (kind === 'live') await (await import('@renderer/meeting/start/live-recording')).stopLiveRecording()
  if (kind === 'screen') await (await import('@renderer/lib/screen/session/screen-recording')).screenRecording.stop()
}

/** What the tray, the menus, the global shortcut, notifications and links ask of this window. */
export function useMainProcessCommands(): void {
  const goTo = useGoFromOutside()

  const toggleRecording = useEffectEvent(async () => {
    // The sign-in page returns to the address that was asked for, and minutes later nobody expects a recording.
    const mayStart = getCurrentUserId() !== null
    // Whoever starts a meeting this way may type at once.
    if (mayStart && readLocalCaptureKind() === 'none' && !isWritingInDialog()) catchEarlyNotes()
    const { kind, isOwner } = await desktop.recording.getState()
    if (kind !== 'none') endEarlyNotes()
    function openMeetingPage() {
      if (isWritingInDialog()) void stopBesideDialog(kind)
      else goTo(resolveRecordingReopen(kind).navTarget)
    }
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
