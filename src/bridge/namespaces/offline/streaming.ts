import type {
  LiveTranscriptionEvents as Events,
  WhisperStreamingTerminationEvent,
} from '@shared/recordings/live-events'
import type { IpcFailure } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as schemas from '../../schemas/live-session'

type LiveEngineName = 'whisper' | 'kroko'

export type PrewarmReply =
  | { ok: boolean; engine: LiveEngineName }
  | { ok: false; reason: 'no-model' | 'busy' | 'no-engine' | 'not-ready' | 'gpu-busy' | 'failed' }

export type LiveStartRequest = z.infer<typeof schemas.startRequest>

export type LiveStartCode = 'MODEL_NOT_SUPPORTED' | 'NO_DB' | 'MODEL_NOT_READY' | 'MODEL_MISSING' | 'START_FAILED'

/** `START_FAILED` with the error "busy": another window is recording. */
export type LiveStartReply =
  { ok: true; accepted: true; id: string; sessionId: string; modelPath: string } | IpcFailure<LiveStartCode>

export type LiveReply<Data = unknown> = ({ ok: true } & Data) | { ok: false; error: string }

export type PersistRequest = z.infer<typeof schemas.persistRequest>

/** The WAV backup may go only when `hasAudio` is true. */
export interface PersistReply {
  ok: boolean
  /** True when this call made the recording. False without a `code`: the session was saved before. */
  enqueued: boolean
  hasAudio: boolean
  /** Why nothing was kept. `WRITE_FAILED` comes with `ok` false and an `error`. */
  code?: 'EMPTY_AUDIO' | 'NO_SEGMENTS' | 'NO_USER' | 'WRITE_FAILED'
  error?: string
}

type Session = z.infer<typeof schemas.session>

/** Live transcription on this computer. No request rejects. Events go to the page that started the session. */
export const offlineStreaming = {
  prewarm: request<(model: z.infer<typeof schemas.prewarmRequest>) => PrewarmReply>('offline:streaming:prewarm'),
  cancelPrewarm: request<() => void>('offline:streaming:cancel-prewarm'),
  /** `onBegin`, and `onPace` for a preview that starts stepped aside, arrive before the reply. */
  start: request<(session: LiveStartRequest) => LiveStartReply>('offline:streaming:start'),
  sendPcm: request<(frame: z.infer<typeof schemas.frame>) => { ok: boolean }>('offline:streaming:pcm'),
  /** The last turns arrive before the reply. */
  stop: request<(session: Session) => LiveReply<WhisperStreamingTerminationEvent>>('offline:streaming:stop'),
  /** Also abandons a start that is under way. */
  cancel: request<(session: Session) => LiveReply>('offline:streaming:cancel'),
  /** Ends a session that this window, or a page that is gone, left behind. */
  release: request<() => LiveReply<{ released: string | null }>>('offline:streaming:release'),
  setPreviewLive:
    request<(preview: z.infer<typeof schemas.previewRequest>) => { ok: boolean }>('offline:streaming:preview'),
  /** Finishes the session's WAV backup itself. The check, speakers and summary follow after the reply. */
  persist: request<(recording: PersistRequest) => PersistReply>('offline:streaming:persist'),
  onBegin: push.replace<Events['begin']>('offline:streaming:begin'),
  onTurn: push.replace<Events['turn']>('offline:streaming:turn'),
  onTermination: push.replace<Events['termination']>('offline:streaming:termination'),
  onPace: push.replace<Events['pace']>('offline:streaming:pace'),
  /** See `isFatalLiveError`. */
  onError: push.replace<Events['error']>('offline:streaming:error'),
}
