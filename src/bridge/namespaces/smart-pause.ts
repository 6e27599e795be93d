/*
 * Lets a page start, confirm, resume or terminate a smart pause and follow its state. Each of
 * these requests answers with a `SmartPauseSnapshot`, the same shape that `subscribe` pushes, so
 * one handler can serve both. A page that needs the present state when it subscribes has to ask
 * `getState` as well.
 */
import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/smart-pause'

export type SmartPauseSettings = z.infer<typeof schemas.settings>

export type PauseRequest = z.infer<typeof schemas.pause>

export type SmartPauseState =
  | 'RECORDING'
  | 'PAUSED'
  | 'PAUSED_WAITING_CONFIRMATION'
  | 'IDLE_DETECTED'
  | 'TERMINATING'
  | 'PAUSED_TERMINATED'
  | 'AUTO_FINALIZED'
  | 'RESUMING_WITH_RELABEL'

/**
 * The fields that may be null are independent of `state` in this type: the compiler does not tie
 * `pauseStartedAt` to a paused state, so test each one before use.
 */
export interface SmartPauseSnapshot {
  state: SmartPauseState
  /**
   * Taken from the request's schema, so a trigger added there is allowed here too.
   */
  trigger: PauseRequest['trigger'] | null
  sessionId: string | null
  streamingSessionId: string | null
  pauseStartedAt: number | null
  terminatedAt: number | null
  preTerminateTurnCount: number
  settings: SmartPauseSettings
}

/** What `subscribe` tells the main process by itself; served like a namespace. */
export const smartPauseSubscribers = {
  subscribe: request<() => void>('smart-pause:subscribe'),
  unsubscribe: request<() => void>('smart-pause:unsubscribe'),
}

export const smartPause = {
  /** Pushes changes only. Obey one only while paused, and only when it names your own streaming session. */
  subscribe: push.mainRegistered<[snapshot: SmartPauseSnapshot]>('smart-pause:state-changed', {
    registration: smartPauseSubscribers,
  }),
  start: request<(pause: PauseRequest) => SmartPauseSnapshot>('smart-pause:start'),
  confirmStillThere: request<() => SmartPauseSnapshot>('smart-pause:confirm'),
  resume: request<() => SmartPauseSnapshot>('smart-pause:resume'),
  terminate: request<(reason: string, preTerminateTurnCount?: number) => SmartPauseSnapshot>('smart-pause:terminate'),
  getState: request<() => SmartPauseSnapshot>('smart-pause:get-state'),
}
