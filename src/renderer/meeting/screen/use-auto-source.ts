import { desktop, logFailure } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useEffect } from 'react'
import { useMeetingScreenStore } from './start-store'

/** Keeps what the next meeting would record current, also for whoever comes back from opening or closing a window. */
export function useAutoMeetingScreenSource(): void {
  const isWanted = useMeetingScreenStore((screen) => screen.enabled)
  const hasPicked = useScreenRecordingStore((recording) => recording.selectedSource !== null)
  useEffect(() => {
    if (isWanted) void forgetClosedWindow()
  }, [isWanted])
  useEffect(() => {
    if (!isWanted || hasPicked) return
    void refreshAutoSource()
    return desktop.recorder.onMeetingSourceHint(() => void refreshAutoSource())
  }, [isWanted, hasPicked])
  useWindowEvent('focus', () => {
    if (isWanted) void (hasPicked ? forgetClosedWindow() : refreshAutoSource())
  })
}

/** The window of the last meeting is gone by the next one, which then records the automatic pick. */
async function forgetClosedWindow(): Promise<void> {
  const picked = useScreenRecordingStore.getState().selectedSource
  if (!picked?.id.startsWith('window:')) return
  const sources = await desktop.recorder.getSources().catch(logFailure('[MeetingScreen] the windows were not listed:'))
  const { selectedSource, setSelectedSource } = useScreenRecordingStore.getState()
  if (sources && selectedSource === picked && !sources.some(({ id }) => id === picked.id)) setSelectedSource(null)
}

async function refreshAutoSource(): Promise<void> {
  const auto = await desktop.recorder.resolveMeetingSource().catch((error: unknown) => {
    console.warn('[MeetingScreen] could not pick a screen source:', error)
    return null
  })
  useMeetingScreenStore.getState().setAuto(auto)
}
