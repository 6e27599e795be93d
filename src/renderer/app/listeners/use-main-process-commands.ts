import { desktop } from '@renderer/lib/desktop'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useEffect, useEffectEvent } from 'react'

/** What the tray, the menus, the global shortcut, notifications and links ask of this window. */
export function useMainProcessCommands(): void {
  const goTo = useGoTo()

  const toggleRecording = useEffectEvent(async () => {
    const { kind, isOwner } = await desktop.recording.getState()
    if (kind === 'none') goTo('/record?tab=meeting&quicknote=true')
    else if (isOwner) goTo(kind === 'meeting' ? '/record?tab=meeting&reattach=1' : `/record?tab=${kind}`)
    else await desktop.recording.focusOwner()
  })

  useSubscription(desktop.nav.onNavigateTo, (route) => goTo(route))
  useEffect(() => {
    // The next listener replaces this one, so there is nothing to remove.
    desktop.tray.onToggleRecording(() => {
      toggleRecording().catch((error) => console.warn('[App] the recording toggle failed:', error))
    })
  }, [])
}
