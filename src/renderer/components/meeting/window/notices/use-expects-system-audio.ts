import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { useState } from 'react'

/** Whether the meeting was started with the computer's sound. */
export function useExpectsSystemAudio(): boolean {
  return useState(() => useMeetingStartStore.getState().source === 'both')[0]
}
