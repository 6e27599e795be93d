import type { MainStatePayload } from '@bridge/namespaces/recording'
import { desktop } from '@renderer/lib/desktop'
import { useState } from 'react'
import { useSubscription } from './use-subscription'

/** What is being recorded, in this window or another. */
export function useRecordingState(): MainStatePayload {
  const [state, setState] = useState<MainStatePayload>({ kind: 'none', isOwner: false, interrupted: null })
  useSubscription(desktop.recording.subscribe, setState)
  return state
}
