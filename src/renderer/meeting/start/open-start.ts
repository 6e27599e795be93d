/** The ways to the start screen of a meeting. Call them before going to the Record page. */
import { useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingScreenStore } from '@renderer/meeting/screen/start-store'
import type { MeetingSource } from '@renderer/meeting/state/meeting-state'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'

/** A source that the way in implies holds for this start only. */
export function openMeetingStart(source?: MeetingSource): void {
  restoreStartChoices()
  if (source) useMeetingStartStore.setState({ source })
  useMeetingStartStore.setState({ isNextMeetingWanted: true })
  useRecordHubStore.getState().requestFocus('active', 'meeting')
}

/** To the screen recording that is under way, else to the start of a meeting that, this once, also records the screen. */
export function openScreenStart(): void {
  const { globalRecordingMode, phase, selectedSource } = useScreenRecordingStore.getState()
  const isUnderWay = globalRecordingMode === 'screen' || phase === 'paused' || phase === 'processing'
  if (isUnderWay) {
    useRecordHubStore.getState().requestFocus('active', 'screen')
    return
  }
  openMeetingStart()
  useMeetingScreenStore.setState({ enabled: true })
  if (!selectedSource) useMeetingScreenStore.getState().requestPicker()
}

/** What the person has picked on the start screen itself. */
export function restoreStartChoices(): void {
  useMeetingStartStore.getState().restoreSource()
  useMeetingScreenStore.getState().restoreEnabled()
}
