import { useFocusOnArrival } from '@renderer/components/page/use-focus-after'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { isLeavingPage } from '@renderer/lib/navigation/page-history'
import { continueInRecording } from '@renderer/meeting/ai/ask/conversation'
import { isCurrentMeeting, useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { useCallback, useEffect } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { useShallow } from 'zustand/shallow'
import { AfterStopSaving } from '../../banners/AfterStopSaving'
import { windowWords } from '../words'
import { useHandOffOnLeave } from './use-hand-off-on-leave'

/** Drawing hours of transcript would hold up the answer to Stop. The reader has all of it a moment later. */
const MAX_LINES = 100

/** From Stop until the recording is in the library. Then the reader takes over. */
export function SavingView() {
  const { t, locale } = useT(windowWords)
  const stoppedAt = useMeetingSession((session) => session.stoppedAt) ?? Date.now()
  const startedAt = useMeetingSession((session) => session.startedAt) ?? stoppedAt
  const savedId = useMeetingSession((session) => session.savedTranscriptId)
  const { title, isOfflineMode, duration, turns, speakerNames, isCompleted } = useMeetingStore(
    useShallow(({ title, isOfflineMode, duration, transcriptTurns, speakerNames, status }) => {
      return {
        title,
        isOfflineMode,
        duration,
        speakerNames,
        turns: transcriptTurns,
        isCompleted: status === 'completed',
      }
    }),
  )

  useFocusOnArrival()
  const leave = useLeaveMeeting()
  useEffect(() => {
    if (savedId) {
      continueInRecording(savedId)
      leave(recordingHref(savedId), { replace: true })
    }
    // The sound was stored, but no transcript was made.
    else if (isCompleted) leave('/transcripts', { replace: true })
  }, [savedId, isCompleted, leave])

  return (
    <AfterStopSaving
      title={title?.trim() || t('meetingAppUntitled')}
      engine={isOfflineMode ? 'local' : 'cloud'}
      durationSec={duration}
      stoppedAt={stoppedAt}
      facts={[formatDate(startedAt, 'day', locale), clockText(duration)]}
      lines={turns.slice(0, MAX_LINES).map((turn, index) => ({
        key: String(index),
        time: clockText(turn.startMs / SECOND),
        speaker: resolveTurnDisplayName(turn, speakerNames) || null,
        text: turn.text,
      }))}
    />
  )
}

/** Goes to another page, and then takes the meeting that has ended out of the store. */
function useLeaveMeeting(): (route: string, options?: NavigateOptions) => void {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const handOff = useHandOffOnLeave()
  return useCallback(
    (route, options) => {
      const { meetingSessionId, reset } = useMeetingStore.getState()
      handOff(
        () => {
          if (!isLeavingPage(pathname)) void navigate(route, options)
        },
        () => meetingSessionId && isCurrentMeeting(meetingSessionId) && reset(),
      )
    },
    [navigate, pathname, handOff],
  )
}
