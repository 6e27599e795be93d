import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import { openCaptureGraph } from '@renderer/lib/audio/graph/open'
import { keepContextClock } from '@renderer/lib/audio/health/context-clock'
import { balancedMix } from '@renderer/lib/audio/mix/balanced-mix'
import { logFailure } from '@renderer/lib/desktop'
import { readDesktopSettings } from '@renderer/lib/settings'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { RecordingOptions, ScreenAudioSource } from '../recorder/types'
import { readScreenVolumes } from './volumes'

const MAX_SOUND_DELAY_MS: Milliseconds = 8 * SECOND

/** What a screen recording hears. It opens paused. */
export interface ScreenSound {
  readonly stream: MediaStream
  /** Null for sound that a meeting lends, and watches itself. */
  readonly graph: CaptureGraph | null
  close(): void
}

type WantedSound = Pick<RecordingOptions, 'microphone' | 'systemAudio' | 'micDeviceId' | 'audio'>

interface OpenOptions {
  signal: AbortSignal
  /** Picture and sound are recorded as two files, so the picture can be delayed with the sound. */
  allowEchoDelay: boolean
}

/** Null when there is nothing to record: the picture then goes on alone. Rejects only when the signal aborts. */
export async function openScreenSound(
  { microphone, systemAudio, micDeviceId, audio }: WantedSound,
  { signal, allowEchoDelay }: OpenOptions,
  openGraph = openCaptureGraph,
): Promise<ScreenSound | null> {
  if (audio) return { stream: audio, graph: null, close: () => {} }
  if (!microphone && !systemAudio) return null
  const source = microphone && systemAudio ? 'both' : microphone ? 'microphone' : 'system'
  const settings = await readDesktopSettings().catch(logFailure('[ScreenRecorder] settings read failed:'))
  const connectRecording = balancedMix(readScreenVolumes(settings ?? {}))
  try {
    const graph = await openGraph({ source, micDeviceId, signal, connectRecording, allowEchoDelay })
    // What is recorded usually covers our own window, and a covered window's context may run slow.
    const stopClock = keepContextClock(graph.context)
    // On a busy computer the sound comes seconds late, and a film has no picture from before its sound.
    await settlesWithin(graph.context.resume(), MAX_SOUND_DELAY_MS)
    return {
      stream: graph.savedStream,
      graph,
      close() {
        stopClock()
        void graph.close()
      },
    }
  } catch (error) {
    signal.throwIfAborted()
    console.warn('[ScreenRecorder] no sound source could be opened:', error)
    return null
  }
}

interface AudioAcquisition {
  requested: ScreenAudioSource[]
  captured: ScreenAudioSource[]
  failed: ScreenAudioSource[]
  /** Sound was asked for, and there is none at all. */
  silent: boolean
}

export function evaluateAudioAcquisition(
  wanted: Record<ScreenAudioSource, boolean>,
  acquired: Record<ScreenAudioSource, boolean>,
): AudioAcquisition {
  const requested = (['system', 'microphone'] as const).filter((source) => wanted[source])
  const captured = requested.filter((source) => acquired[source])
  const failed = requested.filter((source) => !acquired[source])
  return { requested, captured, failed, silent: requested.length > 0 && captured.length === 0 }
}
