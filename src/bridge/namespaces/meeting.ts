import type * as z from 'zod'
import { planned, push, request } from '../operations'
import type * as schemas from '../schemas/meeting'

export interface CloudAiDecision {
  allowed: boolean
  scope: 'cloud' | 'kept-on-this-computer' | 'unknown'
  keptOnThisComputer: boolean
  settingOn: boolean
  optedIn?: boolean
}

export type RecordingReference = z.infer<typeof schemas.recordingReference>

export const meeting = {
  start: planned.request('meeting:start'),
  stop: planned.request('meeting:stop'),
  pause: planned.request('meeting:pause'),
  resume: planned.request('meeting:resume'),
  discard: planned.request('meeting:discard'),
  setCloudAiForMeeting: request<(meetingSessionId: string, on: boolean) => { ok: boolean }>(
    'meeting:set-cloud-ai-for-meeting',
  ),
  cloudAiDecision: request<(recording: RecordingReference) => CloudAiDecision>('meeting:cloud-ai-decision'),
  getRecoverySessions: planned.request('meeting:get-recovery-sessions'),
  saveLiveState: planned.request('meeting:save-live-state'),
  finishRecover: planned.request('meeting:finish-recover'),
  checkStillActive: planned.request('meeting:check-still-active'),
  getLocalModeHint: request<(sessionId: string) => 'local' | 'cloud' | 'unknown'>('meeting:get-local-mode-hint'),
  captureScreen: planned.request('meeting:capture-screen'),
  saveScreenshot: planned.request('meeting:save-screenshot'),
  setCaptureDisplay: planned.request('meeting:set-capture-display'),
  setRecording: planned.request('meeting:set-recording'),
  panelCloseConfirmed: planned.request('meeting:panel-close-confirmed'),
  onPanelCloseRequested: push.disposer<[]>('meeting:panel-close-requested'),
}
