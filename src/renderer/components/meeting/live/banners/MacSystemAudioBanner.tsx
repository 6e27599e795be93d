import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import {
  createMacSystemAudioGuard,
  dismissMacSystemAudioGuard,
  tickMacSystemAudioGuard,
} from '@renderer/meeting/capture/mac-system-audio-guard'
import { sampleMeeting } from '@renderer/meeting/capture/sample-meeting'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { useEffect, useRef, useState } from 'react'
import { captureWords } from './words'

/** For a meeting on macOS that is to record the computer's sound. */
export function MacSystemAudioBanner() {
  const { t } = useT(captureWords)
  const guard = useRef(createMacSystemAudioGuard())
  const [isShowing, setIsShowing] = useState(false)

  useEffect(
    () =>
      sampleMeeting((_, now) => {
        const graph = getMeetingRecorder().getCaptureGraph()
        if (!graph) return
        const systemTrack = graph.tracks.system?.readyState ?? 'none'
        const levels = { micLevel: graph.readLevel('microphone'), systemLevel: graph.readLevel('system') }
        const { state, event } = tickMacSystemAudioGuard(
          guard.current,
          { ...levels, systemTrack, paused: graph.isPaused },
          now,
        )
        guard.current = state
        if (!event) return
        recordingBreadcrumb('mac_system_audio', event, 'warning')
        setIsShowing(state.showing)
      }),
    [],
  )

  function dismiss() {
    guard.current = dismissMacSystemAudioGuard(guard.current)
    setIsShowing(false)
  }

  if (!isShowing) return null
  return (
    <NotificationBanner
      intent="warning"
      title={t('macSystemAudioTitle')}
      body={t('macSystemAudioBody')}
      onDismiss={dismiss}
    />
  )
}
