export type RecordingAudioSource = 'microphone' | 'system' | 'both'

type CapturePlan =
  | {
      graph: 'mic' | 'system' | 'mix'
      /** The computer's sound was asked for, and the recording goes on with the microphone alone. */
      systemFellBack: boolean
    }
  | { error: 'system-audio-unavailable' | 'no-audio-source' }

export function captureDevicesFor(source: RecordingAudioSource) {
  return { microphone: source !== 'system', system: source !== 'microphone', echoCancellation: source === 'both' }
}

/** Decides what is recorded, from what was asked for and what could be opened. */
export function selectCaptureGraph(
  source: RecordingAudioSource,
  opened: { microphone: boolean; system: boolean },
): CapturePlan {
  const asked = captureDevicesFor(source)
  if (source === 'system') {
    return opened.system ? { graph: 'system', systemFellBack: false } : { error: 'system-audio-unavailable' }
  }
  if (!opened.microphone)
    return opened.system ? { graph: 'system', systemFellBack: false } : { error: 'no-audio-source' }
  return asked.system && opened.system
    ? { graph: 'mix', systemFellBack: false }
    : { graph: 'mic', systemFellBack: asked.system }
}
