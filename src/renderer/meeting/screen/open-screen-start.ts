import { useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { openMeetingStart } from '@renderer/meeting/state/start-store'
import { useMeetingScreenStore } from './start-store'

/** To the screen recording that is under way, else to the start of a meeting that also records the screen. */
export function openScreenStart(): void {
  const { globalRecordingMode, phase, selectedSource } = useScreenRecordingStore.getState()
  const isUnderWay = globalRecordingMode === 'screen' || phase === 'paused' || phase === 'processing'
  if (isUnderWay) {
    useRecordHubStore.getState().requestFocus('active', 'screen')
    return
  }
  const { setEnabled, requestPicker } = useMeetingScreenStore.getState()
  setEnabled(true)
  if (!selectedSource) requestPicker()
  openMeetingStart()
}
