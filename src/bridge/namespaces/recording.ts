import type * as z from 'zod'
import { oneWay, push, request } from '../operations'
import type * as schemas from '../schemas/recording'
import type { SaveMediaFailure } from './clip'
import type { WavRecoveryReport, WavStallReport } from './wav-backups'

export type RecordingKind = z.infer<typeof schemas.kind>

/** With the kind `none` no other field is set. */
export type RecordingState = z.infer<typeof schemas.state>

export interface InterruptedRecordingInfo extends Omit<RecordingState, 'paused'> {
  interruptedAt: number
  reason: 'renderer-navigated' | 'renderer-destroyed' | 'renderer-process-gone'
}

/** Both are absent until the capture is first paused. */
export interface PausedTime {
  /** The pauses that have ended, added up. */
  pausedMs?: number
  /** When the present pause began. */
  pausedAt?: number
}

/** The recording state as one page gets it. */
export interface MainStatePayload extends RecordingState, PausedTime {
  isOwner: boolean
  interrupted: InterruptedRecordingInfo | null
  /** Part of a recording is only in the page that made it, as after a full disk. */
  hasUnsavedSound?: boolean
}

/** With the kind `none`, name the capture in `endedSessionId`: the state of a later one then stays. */
export type RecordingStateChange = z.infer<typeof schemas.stateChange>

/** What `subscribe` tells the main process by itself; served like a namespace. */
export const recordingSubscribers = {
  subscribe: request<() => { ok: true; subscriberId: number } | { ok: false; error: string }>('recording:subscribe'),
  unsubscribe: request<() => { ok: true }>('recording:unsubscribe'),
}

export type SaveRecordingRequest = z.infer<typeof schemas.saveRequest>

/** The share of the namespace `recording` that copies a finished recording to where the person wants it. */
export const savedRecordings = {
  /** Asks for the place itself. With a `jobId`, `clip.onProgress` reports the job and `clip.cancel` ends it. */
  save: request<
    (
      recording: SaveRecordingRequest,
    ) => { ok: true; fileName: string; sizeBytes: number; savedId: string } | SaveMediaFailure
  >('recording:save'),
  /** Shows a file that was saved in this run in the system's file manager. Returns false for any other id. */
  showSaved: request<(savedId: string) => boolean>('recording:show-saved'),
}

export const recording = {
  getState: request<() => MainStatePayload>('recording:get-state'),
  setState:
    request<(state: RecordingStateChange) => { ok: true; state: RecordingState } | { ok: false; error: string }>(
      'recording:set-state',
    ),
  subscribe: push.mainRegistered<[state: MainStatePayload]>('recording:state-changed', {
    registration: recordingSubscribers,
  }),
  focusOwner:
    request<
      () =>
        | { focused: true }
        | { focused: false; reason: 'no-active-recording' | 'no-owner' | 'is-self' | 'owner-gone' }
    >('recording:focus-owner'),
  reportOwnerLost: request<() => void>('recording:report-owner-lost'),
  onWavWriterStalled: push.disposer<[report: WavStallReport]>('recording:wav-writer-stalled'),
  onWavWriterRecovered: push.disposer<[report: WavRecoveryReport]>('recording:wav-writer-recovered'),
  onTerminateForQuit: push.disposer<[reason: string]>('recording:terminate-for-quit'),
  ackTerminate: oneWay<() => void>('recording:terminate-ack'),
}
