/*
 * Gives a component the recording state that the desktop bridge reports. Until the first report,
 * it says that nothing is recorded or owned here.
 */
import type { MainStatePayload } from '@bridge/namespaces/recording'
import { desktop } from '@renderer/lib/desktop'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useState } from 'react'

/** What is being recorded, in this window or another. */
export function useRecordingState(): MainStatePayload {
  const [state, setState] = useState<MainStatePayload>({ kind: 'none', isOwner: false, interrupted: null })
  useSubscription(desktop.recording.subscribe, setState)
  return state
}
