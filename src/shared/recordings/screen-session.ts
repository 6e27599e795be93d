/** What pages and the main process say to each other about a screen recording. */
import type { Milliseconds, Seconds } from '../time/durations'

export interface ScreenCaptureSource {
  /** `screen:N:0`, or `window:N:0` with the system's number of the window. */
  id: string
  name: string
  /** A picture of at most 320 by 180, as a data URL; empty when there is none. */
  thumbnail: string
  /** Empty for a window. */
  display_id: string
}

export interface ScreenshotMeta {
  id: string
  filePath: string
  /** Into the recording. */
  timestamp: Milliseconds
  width: number
  height: number
  /** Taken by itself because the picture changed. */
  auto?: boolean
  /** The picture as it was before a crop. */
  originalFilePath?: string
  originalWidth?: number
  originalHeight?: number
}

export interface StartScreenRecording {
  /** Of the video that the page records. */
  mimeType: string
  /** The main process records the picture, the page only the sound. */
  nativeVideo: boolean
  /** Picture and sound are recorded as two files, which the finish joins. */
  canvasVideo: boolean
}

export interface SessionMeta {
  sessionId: string
  /** What the page records, chunk by chunk. */
  tempWebmPath: string
  audioPath: string
  /** The finished recording. */
  mp4Path: string | null
  screenshots: ScreenshotMeta[]
  muxVideoDelaySec: Seconds | null
}

/** A finished recording, as the editor, the uploader and the local transcription take it. */
export interface SessionData {
  sessionId: string
  tempWebmPath: string
  mp4Path: string | null
  duration: Seconds
  screenshots: ScreenshotMeta[]
  /** Null when it was read back from the database. */
  mimeType: string | null
}

export interface ScreenshotPicture {
  /** A PNG. */
  dataUrl: string
  timestamp: Milliseconds
  width: number
  height: number
}

export type NewScreenshot = ScreenshotPicture & { auto?: boolean }

export type RestoredScreenshot =
  { success: true; dataUrl: string; width: number; height: number } | { success: false; message: string }

export type QualityPreset = `${VideoResolution}-${number}`
export type VideoResolution = '4k' | '1080p' | '720p' | '480p'

/** The main process records a display itself. */
export interface StartVideoCapture {
  displayId: string
  frameRate: number
  resolutionPreset: string
  cursor: boolean
  /** When the page's sound began. What it heard before there was a picture is left out of the film. */
  audioStartEpochMs?: Milliseconds
  /** The page could not capture this window, so its display is recorded. */
  windowFallback?: { sourceId: string }
}

export type StartedVideoCapture =
  | {
      ok: true
      captureBackend: string
      /** When the film begins. */
      startedAtEpochMs: Milliseconds
      captureHeight?: number
      fallbackDisplayId?: string
      fallbackDisplayLabel?: string
      /** `window-rect`, `window-rect-approx` for a guess, or another value for the primary display. */
      fallbackDisplayResolvedFrom?: string
    }
  | { ok: false; error: string }

/** Small and grey, to tell whether the picture has changed. */
export interface ChangeFrame {
  data: Uint8Array
  width: number
  height: number
}

export type NativeChangeFrame =
  | { ok: true; seq: number; width: number; height: number; data: Uint8Array }
  | { ok: false; pending?: boolean; error?: string }

export type NativeScreenshot =
  { ok: true; dataUrl: string; width: number; height: number } | { ok: false; error: string }

/** Each may be null, but not all of them. */
export interface UploadedMediaIds {
  audioMediaId: string | null
  videoMediaId: string | null
  transcriptId: string | null
}

export type ScreenUploadKind = 'video' | 'audio'

/** What a refused request's message begins with. */
export type RecorderErrorCode = 'SESSION_ID_REQUIRED' | 'SESSION_MISMATCH' | 'SESSION_NOT_FOUND' | 'SESSION_ACTIVE'
