/*
 * Puts the state of a stream into the query of a relay address and works out the frame count after
 * a rejoin. A fresh stream may name a token to retire; a rejoin reports its own token and its
 * progress. `Upstream` goes on counting from what `framesBeforeReplay` returns.
 */
import { RELAY_RESUME_PROTOCOL, type ResumedFrame } from '@shared/cloud/relay'

export type RelayResumeParams =
  | { kind: 'fresh'; retireToken?: string | null }
  | { kind: 'rejoin'; token: string; frames: number; sentBytes: number; attempt: number }

export function withRelayResumeParams(address: string, params: RelayResumeParams): string {
  const url = new URL(address)
  // Counts go out as whole numbers: 3.7 becomes 3, and an attempt of 0 becomes 1.
  const count = (value: number, least: number) => String(Math.max(least, Math.floor(value)))
  const added =
    params.kind === 'fresh'
      ? { relay_resume: '1', ...(params.retireToken && { retire_resume_token: params.retireToken }) }
      : {
          resume_token: params.token,
          resume_protocol: RELAY_RESUME_PROTOCOL,
          resume_frames: count(params.frames, 0),
          resume_sent_bytes: count(params.sentBytes, 0),
          resume_attempt: count(params.attempt, 1),
          resume_trigger: 'close_1006',
        }
  for (const [name, value] of Object.entries(added)) url.searchParams.set(name, value)
  return url.href
}

export function isRelayResumeToken(token: unknown): token is string {
  return typeof token === 'string' && /^[\w-]{16,128}$/.test(token)
}

/** How many frames of the stream precede those that the relay replays. Null when its numbers don't fit. */
export function framesBeforeReplay(
  frame: Omit<ResumedFrame, 'event' | 'forwardedBytes'>,
  received: number,
): number | null {
  const { replayFromSeq, lastSeq, replayCount = Number.NaN } = frame
  // A later start would leave a gap: after 10 received frames, 11 is the last that fits.
  if (!Number.isInteger(replayFromSeq) || replayFromSeq < 1 || replayFromSeq > received + 1) return null
  if (lastSeq === undefined) return replayFromSeq - 1
  if (!Number.isInteger(lastSeq) || !Number.isInteger(replayCount) || replayCount < 0) return null
  // With `replayFromSeq` 8 and `lastSeq` 12, 5 replayed frames give 7, 3 give 9, and 6 give null.
  return lastSeq - replayCount >= replayFromSeq - 1 ? lastSeq - replayCount : null
}
