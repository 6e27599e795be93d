import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'
import {
  createMacSystemAudioGuard,
  dismissMacSystemAudioGuard,
  type MacSystemAudioGuard,
  tickMacSystemAudioGuard,
} from './mac-system-audio-guard'
import { sampleMeeting } from './sample-meeting'

export const useMacSystemAudioStore = create<MacSystemAudioGuard>(createMacSystemAudioGuard)

/** For one meeting on macOS that is to record the computer's sound. It goes on while the person is on another page. */
export function watchMacSystemAudio(): Unsubscribe {
  const stop = sampleMeeting((_, now) => {
    const graph = getMeetingRecorder().getCaptureGraph()
    // The computer's sound may join a moment after the microphone.
    if (!graph || (graph.buses.system && !graph.tracks.system)) return
    const systemTrack = graph.tracks.system?.readyState ?? 'none'
    const levels = { micLevel: graph.readLevel('microphone'), systemLevel: graph.readLevel('system') }
    const { state, event } = tickMacSystemAudioGuard(
      useMacSystemAudioStore.getState(),
      { ...levels, systemTrack, paused: graph.isPaused },
      now,
    )
    useMacSystemAudioStore.setState(state)
    if (event) recordingBreadcrumb('mac_system_audio', event, 'warning')
  })
  return () => {
    stop()
    // The next meeting may record the microphone alone, and then nothing watches.
    useMacSystemAudioStore.setState(createMacSystemAudioGuard())
  }
}

export function dismissMacSystemAudio(): void {
  useMacSystemAudioStore.setState(dismissMacSystemAudioGuard)
}
