/*
 * Joins the stored choice with the connected inputs, and reads the list again when devices change
 * and the choice when it is saved.
 */
import { useEffect, useState } from 'react'
import { loadMeetingMicPref, MEETING_MIC_CHANGED_EVENT, resolveMeetingMic } from './choice'
import { type AudioInputDevice, listAudioInputs } from './inputs'

/** The connected microphones and the person's choice among them, followed while mounted. */
export function useMicChoice() {
  const [choice, setChoice] = useState(loadMeetingMicPref)
  // Empty until the first listing is done. `resolveMeetingMic` does not call the choice missing
  // during that time.
  const [devices, setDevices] = useState<AudioInputDevice[]>([])

  useEffect(() => {
    const mounted = new AbortController()
    const { signal } = mounted
    const refresh = async () => {
      const listed = await listAudioInputs()
      // A listing may finish after unmounting, and is then dropped.
      if (!signal.aborted) setDevices(listed)
    }
    void refresh()
    navigator.mediaDevices.addEventListener('devicechange', refresh, { signal })
    window.addEventListener(MEETING_MIC_CHANGED_EVENT, () => setChoice(loadMeetingMicPref()), { signal })
    // Removes both listeners and voids a pending listing.
    return () => mounted.abort()
  }, [])

  return { choice, devices, ...resolveMeetingMic(choice, devices) }
}
