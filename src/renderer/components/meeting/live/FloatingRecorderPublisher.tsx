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
import type { MeetingState } from '@renderer/meeting/state/meeting-state'
import { type MeetingStore, useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { storeUnwrittenMarks } from '@renderer/meeting/state/moments'
import { heardVoice } from '@renderer/meeting/state/turn-names'
import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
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
  const meeting = useMeetingStore(useShallow(pickContent))
  const { meetingSessionId, transcriptTurns: turns, speakerNames, partialTranscript: partialText } = meeting
  const isPaused = meeting.status === 'paused'
  const refusal = useRefusal('during')
  const colourOf = usePersonColours(turns, speakerNames)
  const { line } = useSpeakingLine(isPaused)
  const startLine = useStartPhaseLine(meeting.awaitingCapture)

  useEffect(() => {
    if (!meetingSessionId) return
    const content = {
      meetingSessionId,
      title: meeting.title || t('meetingAppUntitled'),
      paused: isPaused || meeting.awaitingCapture,
      ...(meeting.isMicMuted && { micOff: true as const }),
      speakingLine: meeting.awaitingCapture ? startLine : line,
      lines: floatingLines({ turns, partialText, voice: heardVoice(meeting), speakerNames, colourOf }),
      collections: meeting.startCollections.map(({ id, name, color }) => ({ id, name, color })),
      askDisabledReason: refusal ? ask.t(refusal) : null,
    }
    const publish = ({ source, duration, micLevel, systemLevel }: MeetingState) =>
      publishFloatingRecorder({
        ...content,
        duration,
        micLevel,
        systemLevel: source === 'both' ? systemLevel : null,
      })
    publish(useMeetingStore.getState())
    return useMeetingStore.subscribe(publish)
  })
  useEffect(() => withdrawFloatingRecorder, [])

  useSubscription(desktop.flowOverlays.onRecorderCommand, (command) =>
    runLiveCommand(command, {
      openMeetingPage: () => goTo(MEETING_PAGE_ROUTE),
      addBookmark() {
        meeting.addBookmark()
        storeUnwrittenMarks()
      },
    }),
  )
  return null
}

/** Without the time and the levels, which change many times a second, for hours: they are sent on without a redraw. */
function pickContent(meeting: MeetingStore) {
  const { meetingSessionId, title, status, awaitingCapture, isMicMuted, startCollections, addBookmark } = meeting
  const { transcriptTurns, speakerNames, partialTranscript, partialSpeaker, liveSpeakerNames } = meeting
  const words = { transcriptTurns, speakerNames, partialTranscript, partialSpeaker, liveSpeakerNames }
  return { meetingSessionId, title, status, awaitingCapture, isMicMuted, startCollections, addBookmark, ...words }
}
