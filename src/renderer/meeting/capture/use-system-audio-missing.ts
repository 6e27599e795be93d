import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect, useState } from 'react'
import { sampleMeeting } from './sample-meeting'
import { createInitialState, tick } from './system-audio-missing'

/** Of a meeting that records the computer's sound. Draws its component again only when the answer changes. */
export function useSystemAudioMissing(): boolean {
  const expectSystem = useMeetingStore((meeting) => meeting.source === 'both')
  const [isMissing, setIsMissing] = useState(false)

  useEffect(() => {
    if (!expectSystem) return
    let state = createInitialState()
    const stop = sampleMeeting(({ status, micLevel, systemLevel }, now) => {
      const wasMissing = state.missing
      // Both levels are 0 during a pause, which says nothing about the computer's sound.
      state = status === 'recording' ? tick(state, micLevel, systemLevel, now) : createInitialState()
      if (state.missing !== wasMissing) setIsMissing(state.missing)
    })
    return () => {
      stop()
      setIsMissing(false)
    }
  }, [expectSystem])

  return isMissing
}
