import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import type { RecordingAudioSource } from '@renderer/lib/audio/echo/capture-plan'
import { openCaptureGraph } from '@renderer/lib/audio/graph/open'
import { keepContextClock } from '@renderer/lib/audio/health/context-clock'
import type { RecordingOptions, ScreenAudioSource } from './types'

/** What a screen recording hears. It opens paused. */
export interface ScreenSound {
  readonly stream: MediaStream
  /** Null for sound that a meeting lends, and watches itself. */
  readonly graph: CaptureGraph | null
  close(): void
}

type WantedSound = Pick<RecordingOptions, 'microphone' | 'systemAudio' | 'micDeviceId' | 'audio'>

/** Null when there is nothing to record: the picture then goes on alone. Rejects only when the signal aborts. */
export async function openScreenSound(
  { microphone, systemAudio, micDeviceId, audio }: WantedSound,
  signal: AbortSignal,
  openGraph = openCaptureGraph,
): Promise<ScreenSound | null> {
  if (audio) return { stream: audio, graph: null, close: () => {} }
  if (!microphone && !systemAudio) return null
  const source: RecordingAudioSource = microphone && systemAudio ? 'both' : microphone ? 'microphone' : 'system'
  try {
    const graph = await openGraph({ source, micDeviceId, signal })
    // The recorded window usually covers ours.
    const stopClock = keepContextClock(graph.context)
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

export interface AudioAcquisition {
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
