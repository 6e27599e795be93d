/*
 * Mirrors the state of a running screen recording into the floating recorder card and carries out
 * the commands that come back from it. The recording store and the live preview feed one publish
 * call, repeated after each render, so the card follows the clock, the level and the transcript.
 * Commands arrive through the desktop bridge: a mark takes a screenshot here, the rest go to the
 * shared live commands. Unmounting withdraws the card.
 */
import { usePersonColours } from '@renderer/components/meeting/live/use-person-colours'
import { liveWords } from '@renderer/components/meeting/live/words'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { notify } from '@renderer/lib/notify'
import { tellSentenceOutside } from '@renderer/lib/notify/outside'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { previewSpeakerNames, previewTurns } from '@renderer/lib/screen/preview/lines'
import { useScreenLivePreview } from '@renderer/lib/screen/preview/live-preview'
import { screenRecording } from '@renderer/lib/screen/session/screen-recording'
import { useSubscription } from '@renderer/lib/use-subscription'
import {
  floatingLines,
  publishFloatingRecorder,
  withdrawFloatingRecorder,
} from '@renderer/meeting/state/floating-recorder'
import { runLiveCommand } from '@renderer/meeting/state/live-commands'
import { heardVoice } from '@renderer/meeting/state/turn-names'
import { useEffect, useMemo } from 'react'
import { screenTabWords } from './words'

const SCREEN_TAB_ROUTE = '/record?tab=screen'

/** Does for a screen recording what `FloatingRecorderPublisher` does for a meeting. */
export default function ScreenFloatingRecorderPublisher() {
  const { t } = useT(screenTabWords)
  const live = useT(liveWords)
  const goTo = useGoTo()
  // Read without a selector, so each store change, a clock tick or a new level included, renders
  // this component again and thereby publishes again.
  const { phase, duration, audioLevel, audioStream } = useScreenRecordingStore()
  const preview = useScreenLivePreview()
  // Memoised because the clock and level cause renders far more often than the segments change.
  const turns = useMemo(() => previewTurns(preview.segments), [preview.segments])
  const speakerNames = useMemo(() => previewSpeakerNames(preview, {}, t('screenLiveYou')), [preview, t])
  const colourOf = usePersonColours(turns, speakerNames)
  const isPaused = phase === 'paused'

  // Has no dependency list on purpose: it must run after each render to keep the card current.
  // Withdrawing sits in an effect of its own, since a cleanup here would take the card away before
  // each new publish.
  useEffect(() => {
    // With no audio stream the system level is null rather than 0, and the speaking line is empty
    // unless the recording is paused. The pause line wins over the listening line.
    publishFloatingRecorder({
      meetingSessionId: screenRecording.recorder.getSessionId() ?? 'screen',
      title: t(isPaused ? 'screenCardPaused' : 'screenCardRecording'),
      duration,
      paused: isPaused,
      micLevel: null,
      systemLevel: audioStream && audioLevel,
      speakingLine: isPaused ? t('screenPausedLine') : audioStream ? live.t('meetingHeroListening') : '',
      lines: floatingLines({
        turns,
        partialText: preview.partialTranscript,
        voice: heardVoice(preview),
        speakerNames,
        colourOf,
      }),
      collections: [],
      askDisabledReason: t('screenCardAskLater'),
      screen: true,
    })
  })
  useEffect(() => withdrawFloatingRecorder, [])

  async function takeScreenshot(): Promise<void> {
    if (await screenRecording.takeScreenshot()) return
    notify('warning', t('screenShotFailed'))
    // Whoever uses the card is in another program.
    tellSentenceOutside(t('screenShotFailed'))
  }

  // Only 'mark' is handled here. For the other commands the page opener leads to the Screen tab,
  // and adding a bookmark does nothing.
  useSubscription(desktop.flowOverlays.onRecorderCommand, (command) => {
    // The Screen tab need not be open for it.
    if (command === 'mark') void takeScreenshot()
    else runLiveCommand(command, { openMeetingPage: () => goTo(SCREEN_TAB_ROUTE), addBookmark() {} })
  })
  return null
}
