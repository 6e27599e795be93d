/** What one screen recording takes, tells and does. The Screen tab and the screen video of a meeting both use it. */
import type { ChangeFrame, VideoResolution } from '@shared/recordings/screen-session'
import type { Milliseconds, Seconds } from '@shared/time/durations'

export interface RecordingOptions {
  sourceId: string
  /** Empty for a window. */
  displayId: string
  microphone: boolean
  systemAudio: boolean
  frameRate: number
  resolution: VideoResolution
  micDeviceId?: string
  /** A meeting's own sound, in place of the two sources. Its tracks belong to whoever gave it. */
  audio?: MediaStream
}

export type ScreenRecorderState = 'idle' | 'recording' | 'paused'
export type ScreenAudioSource = 'system' | 'microphone'

export interface ScreenRecorderCallbacks {
  onStateChange?(state: ScreenRecorderState): void
  onDurationTick?(elapsed: Seconds): void
  onAudioLevel?(level: number): void
  /** The recording has ended by itself; the message is for the person. `getSessionId` still names it. */
  onError?(error: Error): void
  onBlackFrameWarning?(): void
  onWindowCaptureFallback?(fallback: {
    reason: 'capture-failed' | 'black-frames'
    resolvedFrom: string
    displayLabel: string
    discardedVideoSeconds: Seconds
  }): void
  onMacEncoderBlackFallback?(fallback: {
    videoStartLagSeconds: Seconds
    gpuReason: string
    gpuVideoEncode: string
  }): void
  onResolutionNotHonoured?(resolution: { captureHeight: number; requestedHeight: number; reason: string }): void
  onAudioSourceDegraded?(audio: {
    requested: ScreenAudioSource[]
    captured: ScreenAudioSource[]
    failed: ScreenAudioSource[]
    silent: boolean
  }): void
  /** A source that had ended is recorded again. */
  onAudioSourceRestored?(): void
  onAudioOutputHealth?(health: { status: 'lost' | 'recovered' | 'failed'; lostAtSeconds: Seconds }): void
  onSystemAudioSilence?(silence: { status: 'silent' | 'restored'; silentSeconds: Seconds }): void
}

export interface RecorderScreenshot {
  /** A PNG. */
  dataUrl: string
  timestamp: Milliseconds
  width: number
  height: number
}

export type ChangeSample =
  { ok: true; seq: number; frame: ChangeFrame } | { ok: false; transient: boolean; reason: string }

/** What the automatic screenshots need of a recording. */
export interface ShotRecorder {
  getSessionId(): string | null
  sampleChangeFrame(): Promise<ChangeSample>
  captureScreenshot(options?: { onError?(reason: string): void }): Promise<RecorderScreenshot | null>
  stopChangeSampler(): void
}

export interface ScreenRecorder extends ShotRecorder {
  /** Resolves when it records. */
  start(options: RecordingOptions): Promise<void>
  /** Resolves when all that was recorded has reached the main process. */
  stop(): Promise<void>
  pause(): void
  resume(): void
  getState(): ScreenRecorderState
  getElapsedSeconds(): Seconds
  getAudioLevel(): number
  setCallbacks(callbacks: ScreenRecorderCallbacks): void
  getAudioStream(): MediaStream | null
  /** Both are read after the stop, which may still change them. */
  isNativeVideo(): boolean
  isCanvasVideoMux(): boolean
  readonly negotiatedMimeType: string
}
