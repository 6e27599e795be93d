import { useEffect, useState } from 'react'
import { sampleMeeting } from './sample-meeting'
import { createInitialState, tick } from './system-audio-missing'

/** Draws its component again only when the answer changes. `expectSystem`: the meeting records the computer's sound. */
export function useSystemAudioMissing(expectSystem: boolean): boolean {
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
