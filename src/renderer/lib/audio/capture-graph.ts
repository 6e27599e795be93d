/** The sound of one recording: sources in; PCM frames, the saved stream and levels out. `openCaptureGraph` makes one. */

import type { Listenable } from '@shared/events'
import type { Seconds } from '@shared/time/durations'
import type { RecordingAudioSource } from './echo/capture-plan'
import type { AecFault } from './echo/protocol'
import type { ConnectRecordingMix } from './mix/meeting-mix'

export const PCM_SAMPLE_RATE = 16_000
export const PCM_FRAME_SAMPLES = 1600
export const PCM_FRAME_MS = 100

export type CaptureLeg = 'microphone' | 'system'

export interface CaptureOptions {
  source: RecordingAudioSource
  /** The system's default input without one, and when this one is gone. */
  micDeviceId?: string
  /** Listens to the microphone first, and rejects with `MicPreflightError` when it is dead. */
  checkMicrophone?: boolean
  /** The recording begins as soon as the microphone is open. Its name and the computer's sound may follow. */
  startsWithMicrophone?: boolean
  /** The one to build on, which then belongs to the graph, also when that fails. */
  context?: AudioContext
  /** Releases whatever is open so far, and rejects. */
  signal?: AbortSignal
  /** The loudness and balance of `savedStream`, where they are not a meeting's. */
  connectRecording?: ConnectRecordingMix
  /** False where a picture has to keep in step with the sound: the best echo canceller delays that. */
  allowEchoDelay?: boolean
}

export interface PcmFrame {
  /** Always `PCM_FRAME_SAMPLES`, in a buffer of their own that the listener may keep. */
  samples: Int16Array<ArrayBuffer>
  /** Where the frame begins on the recording's clock. */
  startMs: number
}

export interface CaptureGraphEvents {
  /** Never for sound that came during a pause. A frame from just before the pause may still arrive. */
  frame: [frame: PcmFrame]
  /** Every 100 ms of captured sound, also while paused: the capture is alive. Comes before the frame. */
  tick: []
  /** Synchronous, so that the recorder of `savedStream` pauses in the same moment as the frames. */
  paused: [isPaused: boolean]
  /** The device is gone. The graph goes on, with silence in its place. */
  'source-ended': [leg: CaptureLeg]
  /** `tracks` holds a new track for this leg. */
  'source-replaced': [leg: CaptureLeg]
  /** `micLabel` has become known. */
  'microphone-named': []
  /** The computer's sound was still to join, and can't be recorded. */
  'system-fell-back': []
  /** The graph deals with it by itself. */
  'echo-fault': [fault: AecFault]
}

export type SourceSwitch = { ok: true; label: string } | { ok: false; reason: string }

export interface CaptureGraph extends Listenable<CaptureGraphEvents> {
  /** The only one, at 48 kHz: frames and saved stream can't drift apart. */
  readonly context: AudioContext
  /** What is recorded now; null for a leg that the graph does not have, or whose source has not been opened yet. */
  readonly tracks: Readonly<Record<CaptureLeg, MediaStreamTrack | null>>
  /** Each leg before echo cancellation, for further analysers. They stay when a source is replaced. */
  readonly buses: Readonly<Record<CaptureLeg, AudioNode | null>>
  /** The computer's sound was asked for, and the microphone is recorded alone. */
  readonly systemFellBack: boolean
  /** The name of the microphone that is recorded now. Its track's label may be just "Default". */
  readonly micLabel: string | null
  /** The chosen microphone could not be opened, and the default one is recorded. */
  readonly micFellBack: boolean
  /** `chromium` is the browser's own loopback, `native` the helper on Windows. */
  readonly systemAudioPath: 'chromium' | 'native' | null
  /** `failed`: the canceller died, and the graph went on as a plain mix by itself. */
  readonly echo: 'on' | 'off' | 'failed'
  /** Mono, with the computer's sound levelled. Silent while paused. */
  readonly savedStream: MediaStream
  /** How much later a sound is in it than at its source. */
  readonly savedDelay: Seconds
  /** The recording's clock: the length of all frames so far. */
  readonly positionMs: number
  readonly isPaused: boolean

  /** A graph opens paused: start the recorder and call `setPaused(false)` without a wait between them. */
  setPaused(isPaused: boolean): void
  /** The RMS of the last 85 ms, from 0 to 1; 0 for a leg that the graph does not have. `mix` is 0 while paused. */
  readLevel(of: CaptureLeg | 'mix'): number
  /** Never rejects. Without an id it opens the recording's own microphone again; when that is gone, the default input. */
  switchMicDevice(deviceId?: string): Promise<SourceSwitch>
  /** Takes the recording's own microphone in place of the default one, once it is connected. Never rejects. */
  returnToOwnMic(): Promise<void>
  /** Never rejects. */
  reacquireSystemLoopback(): Promise<SourceSwitch>
  /** For a `savedStream` that has fallen silent: first takes the echo canceller out, then mixes the sources anew. */
  rebuildSavedMix(): 'aec-removed' | 'plain-mix-rebuilt'
  /** Pauses, and resolves after the last frame, which is filled up with silence. Call it first at Stop. */
  finish(): Promise<void>
  /** Releases the devices at once, then the context. Never rejects, and may be called again. */
  close(): Promise<void>
}
