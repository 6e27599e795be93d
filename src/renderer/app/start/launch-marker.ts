import { launchValues } from '@renderer/lib/desktop'
import { windowStore } from '@renderer/lib/local-store'

const ACTIVE_LAUNCH_KEYS = ['record-launch-id-active', 'transcribe-launch-id-active']

/** The hubs restore a stored view only when it carries this id: after a reload, but not after a new start. */
export function markLaunch(): void {
  for (const key of ACTIVE_LAUNCH_KEYS) windowStore.write(key, launchValues.runId)
}
