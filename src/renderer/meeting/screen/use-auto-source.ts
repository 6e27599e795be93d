import { desktop } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useEffect } from 'react'
import { useMeetingScreenStore } from './start-store'

/** Keeps the automatic pick current while the next meeting would record it. */
export function useAutoMeetingScreenSource(): void {
  const isWanted = useMeetingScreenStore((screen) => screen.enabled)
  const hasPicked = useScreenRecordingStore((recording) => recording.selectedSource !== null)
  useEffect(() => {
    if (!isWanted || hasPicked) return
    void refreshAutoSource()
    return desktop.recorder.onMeetingSourceHint(() => void refreshAutoSource())
  }, [isWanted, hasPicked])
}

async function refreshAutoSource(): Promise<void> {
  const auto = await desktop.recorder.resolveMeetingSource().catch((error: unknown) => {
    console.warn('[MeetingScreen] could not pick a screen source:', error)
    return null
  })
  useMeetingScreenStore.getState().setAuto(auto)
}
