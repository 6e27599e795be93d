import { request } from '../operations'

/** The cloud live sessions that were discarded on this computer. Every call rejects when the list cannot be read. */
export const liveDiscard = {
  isDiscarded: request<(sessionId: string) => boolean>('live-discard:is-discarded'),
  record: request<(sessionId: string) => void>('live-discard:record'),
  /** A discard that the cloud has confirmed stays. */
  cancel: request<(sessionId: string) => void>('live-discard:cancel'),
  markConfirmed: request<(sessionId: string) => void>('live-discard:mark-confirmed'),
  /** The discards requested before that time, oldest first. */
  unconfirmed: request<(beforeMs?: number) => string[]>('live-discard:unconfirmed'),
}
