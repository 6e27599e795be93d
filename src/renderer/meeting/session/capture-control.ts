import { desktop, logFailure } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'

/** The store follows the recorder, through the meeting's state handler. */
export function setMeetingPaused(isPaused: boolean): void {
  const action = isPaused ? 'pause' : 'resume'
  getMeetingRecorder()[action]()
  const id = useMeetingStore.getState().meetingSessionId ?? undefined
  desktop.meeting[action](id).catch(logFailure(`[Meeting] meeting:${action} failed:`))
}

/** Only once the recorder has ended: until then a quit must still warn, and nothing else may start. */
export function markCaptureEnded(): void {
  desktop.tray.updateRecordingState(false)
  useScreenRecordingStore.getState().setGlobalRecordingMode('none')
}
