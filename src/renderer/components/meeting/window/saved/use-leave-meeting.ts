import { isCurrentMeeting } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useCallback } from 'react'
import { type NavigateOptions, useNavigate } from 'react-router'
import { useHandOffOnLeave } from './use-hand-off-on-leave'

/** Goes to another page, and then takes the meeting that has ended out of the store. */
export function useLeaveMeeting(): (route: string, options?: NavigateOptions) => void {
  const navigate = useNavigate()
  const handOff = useHandOffOnLeave()
  return useCallback(
    (route, options) => {
      const { meetingSessionId, reset } = useMeetingStore.getState()
      handOff(
        () => void navigate(route, options),
        () => meetingSessionId && isCurrentMeeting(meetingSessionId) && reset(),
      )
    },
    [navigate, handOff],
  )
}
