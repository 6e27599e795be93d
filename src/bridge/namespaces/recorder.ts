import type { MeetingScreenAutoSource } from '@shared/recordings/meeting-screen-source'
import type * as z from 'zod'
import { planned, push, request } from '../operations'
import type * as schemas from '../schemas/capture'

export type AudioHealthEvent = z.infer<typeof schemas.audioHealthEvent>

export const captureSupport = {
  /** Names the source for this page's next display capture requests. */
  prepareCapture: request<(sourceId: string) => void>('recorder:prepare-capture'),
  /** Returns whether it was stored. */
  reportAudioHealthEvent: request<(event: AudioHealthEvent) => boolean>('recorder:audio-health-event'),
  resolveMeetingSource: request<() => MeetingScreenAutoSource | null>('recorder:resolve-meeting-source'),
}

export const recorder = {
  ...captureSupport,
  getSources: planned.request('recorder:get-sources'),
  startRecording: planned.request('recorder:start'),
  sendChunk: planned.oneWay('recorder:chunk'),
  sendAudioChunk: planned.oneWay('recorder:audio-chunk'),
  stopRecording: planned.request('recorder:stop'),
  stopVideoCapture: planned.request('recorder:stop-video-capture'),
  muxCanvasVideo: planned.request('recorder:mux-canvas-video'),
  convertToMp4: planned.request('recorder:convert'),
  discardRecording: planned.request('recorder:discard'),
  releaseOwner: planned.request<() => void>('recorder:release-owner'),
  setAudioLatency: planned.request('recorder:set-audio-latency'),
  trimVideo: planned.request('recorder:trim'),
  onEncodingProgress: push.disposer('recorder:encoding-progress'),
  getDiskSpace: planned.request('recorder:disk-space'),
  startVideoCapture: planned.request('recorder:start-video-capture'),
  supportsNativeCapture: planned.request('recorder:supports-native-capture'),
  sampleChangeFrame: planned.request('recorder:sample-change-frame'),
  captureNativeScreenshot: planned.request('recorder:capture-native-screenshot'),
  getSessions: planned.request('recorder:get-sessions'),
  getSession: planned.request('recorder:get-session'),
  openUploadFile: planned.request('recorder:open-upload-file'),
  readUploadRange: planned.request('recorder:read-upload-range'),
  markUploaded: planned.request('recorder:mark-uploaded'),
  deleteSession: planned.request('recorder:delete-session'),
  saveLocally: planned.request('recorder:save-locally'),
  saveScreenshot: planned.request('recorder:save-screenshot'),
  deleteScreenshot: planned.request('recorder:delete-screenshot'),
  saveScreenshotTo: planned.request('recorder:save-screenshot-to'),
  updateScreenshotCrop: planned.request('recorder:update-screenshot-crop'),
  resetScreenshotCrop: planned.request('recorder:reset-screenshot-crop'),
  readScreenshotForUpload: planned.request('recorder:read-screenshot-for-upload'),
  saveAllScreenshots: planned.request('recorder:save-all-screenshots'),
  showBorder: planned.request('recorder:show-border'),
  hideBorder: planned.request('recorder:hide-border'),
  onCaptureWindowState: push.disposer<[state: 'minimised' | 'visible' | 'gone']>('recorder:capture-window-state'),
  onMeetingSourceHint: push.disposer<[]>('recorder:meeting-source-hint'),
}
