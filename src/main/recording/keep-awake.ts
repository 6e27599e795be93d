import { combineStops } from '@main/lifecycle'
import { getShell } from '@main/shell'
import type { Unsubscribe } from '@shared/events'
import { isRecording, onRecordingActivityChanged } from './is-recording'

/** Desktops show it in their list of what keeps the computer awake. */
const REASON = 'Recording'

/** A computer that falls asleep ends the capture. */
export function keepAwakeWhileRecording(): Unsubscribe {
  const { sleep } = getShell()
  let release: Unsubscribe | undefined

  function setAwake(isAwake: boolean): void {
    if (isAwake) {
      release ??= combineStops(sleep.block('display', REASON), sleep.block('system', REASON))
    } else {
      release?.()
      release = undefined
    }
  }

  return combineStops(
    onRecordingActivityChanged(() => setAwake(isRecording())),
    () => setAwake(false),
  )
}
