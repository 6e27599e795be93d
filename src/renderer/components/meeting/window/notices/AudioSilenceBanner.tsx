import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { sampleMeeting } from '@renderer/meeting/capture/sample-meeting'
import {
  createInitialState,
  dismiss,
  type SilenceState,
  type SoundSource,
  tick,
} from '@renderer/meeting/capture/silence-detector'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MicOff, VolumeX } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { windowWords } from '../words'
import { useExpectsSystemAudio } from './use-expects-system-audio'

const SOURCES = ['mic', 'system'] as const
const LOOKS = {
  mic: { icon: MicOff, words: 'meetingSilenceMic' },
  system: { icon: VolumeX, words: 'meetingSilenceSystem' },
} as const

/** Warns of a source that has never made a sound. It sees every level, and redraws only when a warning flips. */
export function AudioSilenceBanner() {
  const { t } = useT(windowWords)
  const expectSystem = useExpectsSystemAudio()
  const detector = useRef(createInitialState())
  const [silent, setSilent] = useState<SoundSource[]>([])

  function show(next: SilenceState): void {
    const flipped = SOURCES.filter((source) => next[source].warning !== detector.current[source].warning)
    detector.current = next
    for (const source of flipped) if (next[source].warning) reportWarning(source, next[source].episodes)
    if (flipped.length > 0) setSilent(SOURCES.filter((source) => next[source].warning))
  }

  const onSample = useEffectEvent<Parameters<typeof sampleMeeting>[0]>((meeting, now) => {
    const { micLevel, systemLevel, status, awaitingCapture } = meeting
    const paused = status !== 'recording' || awaitingCapture
    show(tick(detector.current, { micLevel, systemLevel, expectMic: true, expectSystem, paused }, now))
  })
  useEffect(() => sampleMeeting((meeting, now) => onSample(meeting, now)), [])

  return silent.map((source) => (
    <NotificationBanner
      key={source}
      intent="warning"
      icon={LOOKS[source].icon}
      title={t(`${LOOKS[source].words}Title`)}
      body={t(`${LOOKS[source].words}Body`)}
      onDismiss={() => show(dismiss(detector.current, source))}
    />
  ))
}

function reportWarning(source: SoundSource, episode: number): void {
  const device = source === 'mic' && { micLabel: useMeetingStore.getState().micDeviceLabel }
  recordingBreadcrumb('meeting_silence_warning_shown', { source, episode, ...device }, 'warning')
}
