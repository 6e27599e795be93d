import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'
import { sampleMeeting } from './sample-meeting'
import { createInitialState, dismiss, type SilenceState, type SoundSource, tick } from './silence-detector'

export const SOUND_SOURCES = ['mic', 'system'] as const

export const useSilenceStore = create<SilenceState>(createInitialState)

/** For one meeting. It has to go on while the person is on another page: a source may be heard only then. */
export function watchSilence(): Unsubscribe {
  useSilenceStore.setState(createInitialState())
  return sampleMeeting((meeting, now) => {
    const { micLevel, systemLevel, source, status, awaitingCapture, audioSourceDegradedReason: lost } = meeting
    const before = useSilenceStore.getState()
    // On this computer the sound is recorded from the first moment, while the speech model is still loading.
    const isOpening = awaitingCapture && micLevel === 0 && systemLevel === 0
    const paused = status !== 'recording' || isOpening
    // A source that is gone has a warning of its own.
    const expectMic = lost !== 'mic-ended' && lost !== 'all-ended'
    const expectSystem = source === 'both' && lost !== 'system-ended' && lost !== 'all-ended'
    const after = tick(before, { micLevel, systemLevel, expectMic, expectSystem, paused }, now)
    useSilenceStore.setState(after)
    for (const name of SOUND_SOURCES) {
      if (after[name].episodes > before[name].episodes) reportWarning(name, after[name].episodes)
    }
  })
}

export function dismissSilence(source: SoundSource): void {
  useSilenceStore.setState((state) => dismiss(state, source))
}

function reportWarning(source: SoundSource, episode: number): void {
  const device = source === 'mic' && { micLabel: useMeetingStore.getState().micDeviceLabel }
  recordingBreadcrumb('meeting_silence_warning_shown', { source, episode, ...device }, 'warning')
}
