import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useSubscription } from '@renderer/lib/use-subscription'
import { MEETING_PAGE_ROUTE } from '@renderer/meeting/state/active-meeting'
import {
  floatingLines,
  publishFloatingRecorder,
  withdrawFloatingRecorder,
} from '@renderer/meeting/state/floating-recorder'
import { runLiveCommand } from '@renderer/meeting/state/live-commands'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect } from 'react'
import { useRefusal } from '../assist/ask/Refusal'
import { askBarWords } from '../assist/ask/words'
import { windowWords } from '../window/words'
import { useSpeakingLine } from './header/speaking-line'
import { useStartPhaseLine } from './header/start-phase-line'
import { usePersonColours } from './use-person-colours'

/** Keeps the floating card informed of this window's meeting, and does what its buttons ask. Mounted while one runs. */
export default function FloatingRecorderPublisher() {
  const { t } = useT(windowWords)
  const ask = useT(askBarWords)
  const goTo = useGoTo()
  const meeting = useMeetingStore()
  const { meetingSessionId, transcriptTurns: turns, speakerNames, partialTranscript: partialText } = meeting
  const isPaused = meeting.status === 'paused'
  const refusal = useRefusal('during')
  const colourOf = usePersonColours(turns, speakerNames)
  const { line } = useSpeakingLine(isPaused)
  const startLine = useStartPhaseLine(meeting.awaitingCapture)

  useEffect(() => {
    if (!meetingSessionId) return
    publishFloatingRecorder({
      meetingSessionId,
      title: meeting.title || t('meetingAppUntitled'),
      duration: meeting.duration,
      paused: isPaused || meeting.awaitingCapture,
      micLevel: meeting.micLevel,
      systemLevel: meeting.source === 'both' ? meeting.systemLevel : null,
      ...(meeting.isMicMuted && { micOff: true }),
      speakingLine: meeting.awaitingCapture ? startLine : line,
      lines: floatingLines({ turns, partialText, speakerNames, colourOf }),
      collections: meeting.startCollections.map(({ id, name, color }) => ({ id, name, color })),
      askDisabledReason: refusal ? ask.t(refusal) : null,
    })
  })
  useEffect(() => withdrawFloatingRecorder, [])

  useSubscription(desktop.flowOverlays.onRecorderCommand, (command) =>
    runLiveCommand(command, {
      openMeetingPage: () => goTo(MEETING_PAGE_ROUTE),
      addBookmark: () => void meeting.addBookmark(),
    }),
  )
  return null
}
