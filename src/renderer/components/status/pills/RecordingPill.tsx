import { SidebarPill } from '../SidebarPill'
import { useRunningRecording } from '../use-running-recording'

/** Leads back to the running recording. It never starts one. */
export function RecordingPill() {
  const running = useRunningRecording()
  if (!running) return null
  return <SidebarPill tone={running.paused ? 'quiet' : 'live'} text={running.text} onClick={running.bringForward} />
}
