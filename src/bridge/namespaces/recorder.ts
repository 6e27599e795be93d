import type { MeetingScreenAutoSource } from '@shared/recordings/meeting-screen-source'
import type {
  NativeChangeFrame,
  NativeScreenshot,
  NewScreenshot,
  RestoredScreenshot,
  ScreenCaptureSource,
  ScreenshotMeta,
  ScreenshotPicture,
  ScreenUploadKind,
  SessionData,
  SessionMeta,
  StartedVideoCapture,
  StartScreenRecording,
  StartVideoCapture,
  UploadedMediaIds,
} from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { IpcSuccessResult } from '@shared/results'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import type * as z from 'zod'
import { withGivenFile } from '../given-file'
import { adapted, oneWay, push, request } from '../operations'
import type * as schemas from '../schemas/capture'

export type AudioHealthEvent = z.infer<typeof schemas.audioHealthEvent>

export const captureSupport = {
  getSources: request<() => ScreenCaptureSource[]>('recorder:get-sources'),
  /** Names the source for this page's next display capture requests. Returns false for a window that was closed. */
  prepareCapture: request<(sourceId: string, displayId: string) => boolean>('recorder:prepare-capture'),
  /** Returns whether it was stored. */
  reportAudioHealthEvent: request<(event: AudioHealthEvent) => boolean>('recorder:audio-health-event'),
  resolveMeetingSource: request<() => MeetingScreenAutoSource | null>('recorder:resolve-meeting-source'),
}

export const recordingBorder = {
  /** On the screen, round what is recorded, until it is hidden or this page is gone. */
  showBorder: request<(sourceId: string, displayId: string) => { success: true }>('recorder:show-border'),
  hideBorder: request<() => { success: true }>('recorder:hide-border'),
  onCaptureWindowState: push.disposer<[state: 'minimised' | 'visible' | 'gone']>('recorder:capture-window-state'),
}

/** The recording of a screen, from its start to the finished file. Only the session in memory can be recorded to. */
export const screenCapture = {
  startRecording: request<(options: StartScreenRecording) => SessionMeta>('recorder:start'),
  sendChunk: oneWay<(sessionId: string, bytes: Uint8Array) => void>('recorder:chunk'),
  sendAudioChunk: oneWay<(sessionId: string, bytes: Uint8Array) => void>('recorder:audio-chunk'),
  stopRecording: request<(sessionId: string) => SessionMeta>('recorder:stop'),
  /** Ends the native capture and joins its picture with the sound. */
  stopVideoCapture: request<(sessionId: string) => { mp4Path: string }>('recorder:stop-video-capture'),
  muxCanvasVideo: request<(sessionId: string) => { mp4Path: string }>('recorder:mux-canvas-video'),
  /** Makes the finished recording, which plays and seeks. */
  convertToMp4: request<(sessionId: string) => SessionData>('recorder:convert'),
  releaseOwner: request<() => void>('recorder:release-owner'),
  setAudioLatency: request<(sessionId: string, seconds: Seconds) => boolean>('recorder:set-audio-latency'),
  /** The picture's file begins this much later than the sound's. */
  setPictureLag: request<(sessionId: string, seconds: Seconds) => void>('recorder:set-picture-lag'),
  /** What the person chose for it. It is in the session's row from then on. */
  setStartChoices:
    request<(sessionId: string, engine: 'cloud' | 'local', language: string, sourceName: string) => void>(
      'recorder:set-start-choices',
    ),
  getDiskSpace: request<() => { freeBytes: number; freeGB: number; low: boolean }>('recorder:disk-space'),
}

/** What can be done with a screen recording that has ended. */
export const screenSessions = {
  discardRecording: request<(sessionId: string) => { discarded: 'active' | 'stored' }>('recorder:discard'),
  trimVideo:
    request<(sessionId: string, start: Seconds, end: Seconds) => { mp4Path: string; duration: Seconds }>(
      'recorder:trim',
    ),
  /** Of a trim. Another one may run in the same page. */
  onEncodingProgress: push.disposer<[percent: number, sessionId: string]>('recorder:encoding-progress'),
  getSessions: request<(limit?: number) => RecordingSessionRow[]>('recorder:get-sessions'),
  /** Finishes a recording that was cut short first, which can take a few seconds. */
  getSession: request<(sessionId: string) => RecordingSessionRow | null>('recorder:get-session'),
  /** Null when there is no such file any more. Without a `file`, `readUploadRange` has its bytes. */
  openUploadFile: adapted(
    request<(sessionId: string, kind: ScreenUploadKind) => { size: number; fileName?: string } | null>(
      'recorder:open-upload-file',
    ),
    (call, page) => async (sessionId: string, kind: ScreenUploadKind) => {
      const opened = await call(sessionId, kind)
      return opened && withGivenFile(page, opened)
    },
  ),
  readUploadRange:
    request<(sessionId: string, kind: ScreenUploadKind, start: number, end: number) => Uint8Array>(
      'recorder:read-upload-range',
    ),
  markUploaded: request<(sessionId: string, ids: UploadedMediaIds) => { released: boolean }>('recorder:mark-uploaded'),
  deleteSession: request<(sessionId: string) => IpcSuccessResult>('recorder:delete-session'),
  saveLocally: request<(sessionId: string) => { saved: boolean; filePath?: string }>('recorder:save-locally'),
}

export const screenshots = {
  saveScreenshot: request<(sessionId: string, picture: NewScreenshot) => ScreenshotMeta>('recorder:save-screenshot'),
  deleteScreenshot: request<(sessionId: string, screenshotId: string) => void>('recorder:delete-screenshot'),
  saveScreenshotTo:
    request<(sessionId: string, screenshotId: string, filePath: string) => { saved: true }>(
      'recorder:save-screenshot-to',
    ),
  updateScreenshotCrop: request<
    (sessionId: string, screenshotId: string, dataUrl: string, width: number, height: number) => { success: true }
  >('recorder:update-screenshot-crop'),
  resetScreenshotCrop: request<(sessionId: string, screenshotId: string) => RestoredScreenshot>(
    'recorder:reset-screenshot-crop',
  ),
  readScreenshotForUpload: request<(sessionId: string, screenshotId: string) => ScreenshotPicture>(
    'recorder:read-screenshot-for-upload',
  ),
  saveAllScreenshots: request<(sessionId: string) => { saved: boolean; count: number; folder?: string }>(
    'recorder:save-all-screenshots',
  ),
}

/** The main process records the picture, where it does that better than a page. */
export const nativeVideo = {
  supportsNativeCapture: request<() => boolean>('recorder:supports-native-capture'),
  startVideoCapture: request<(capture: StartVideoCapture) => StartedVideoCapture>('recorder:start-video-capture'),
  pauseVideoCapture: request<(sessionId: string) => void>('recorder:pause-video-capture'),
  /** The sound would have begun at `audioStartEpochMs`, had it never been paused. */
  resumeVideoCapture: request<(sessionId: string, audioStartEpochMs: Milliseconds) => void>(
    'recorder:resume-video-capture',
  ),
  sampleChangeFrame: request<(sessionId: string) => NativeChangeFrame>('recorder:sample-change-frame'),
  captureNativeScreenshot: request<(sessionId: string) => NativeScreenshot>('recorder:capture-native-screenshot'),
}

/** A refusal rejects with a message that begins with its `RecorderErrorCode`. */
export const recorder = {
  ...captureSupport,
  ...recordingBorder,
  ...screenCapture,
  ...screenSessions,
  ...screenshots,
  ...nativeVideo,
  onMeetingSourceHint: push.disposer<[]>('recorder:meeting-source-hint'),
}
