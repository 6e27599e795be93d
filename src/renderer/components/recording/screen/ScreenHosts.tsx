import { liveWords } from '@renderer/components/meeting/live/words'
import { Announcer } from '@renderer/components/ui/Announcer'
import { useT } from '@renderer/lib/i18n'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useCaptureWindowState } from '@renderer/lib/screen/capture-window'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Unsubscribe } from '@shared/events'
import { lazy, Suspense } from 'react'

const ScreenFloatingRecorderPublisher = lazy(() => import('./ScreenFloatingRecorderPublisher'))

// The store's own module loads before there are users, and this one in every window with the sidebar.
onSignOutCleanup(() => useScreenRecordingStore.setState(useScreenRecordingStore.getInitialState()))

type Change = 'Started' | 'Paused' | 'Resumed' | 'Stopped' | 'Saved'

/** What the person must learn of a screen recording on whatever page they are. Mounted above the routed page. */
export default function ScreenHosts() {
  const { t } = useT(liveWords)
  useCaptureWindowState()
  const isRunning = useScreenRecordingStore(({ phase }) => phase === 'recording' || phase === 'paused')
  return (
    <>
      <Suspense>{isRunning && !IS_NOTES_PANEL_WINDOW && <ScreenFloatingRecorderPublisher />}</Suspense>
      <Announcer subscribe={onRecordingChange}>{(change) => t(`liveAnnounce${change}`)}</Announcer>
    </>
  )
}

function onRecordingChange(tell: (change: Change) => void): Unsubscribe {
  return useScreenRecordingStore.subscribe(({ phase }, before) => {
    if (phase === before.phase) return
    if (phase === 'recording') tell(before.phase === 'paused' ? 'Resumed' : 'Started')
    if (phase === 'paused') tell('Paused')
    if (phase === 'processing') tell('Stopped')
    if (phase === 'editing') tell('Saved')
  })
}
