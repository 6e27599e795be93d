/** When the cloud's sound does not load, the service is asked for a copy that does. */

import type { PrepareAudioRequest, PreparedAudio } from '@shared/cloud/prepared-audio'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const PREPARE_AUDIO_POLL_INTERVAL_MS = 3 * SECOND
const PREPARE_AUDIO_MAX_POLLS = 60

/** In the path of an address that the service itself answers, and not its storage. */
const PROXY_PATH_MARKER = '/media/download'

type ReadyAudio = Extract<PreparedAudio, { status: 'ready' }>

type RecoveryResult = { kind: 'ready'; src: string } | { kind: 'failed'; reason: string } | { kind: 'cancelled' }

interface PrepareAudioOptions {
  transcriptId: string
  errorCode: number | undefined
  failedSrc: string
  request(transcriptId: string, body: PrepareAudioRequest): Promise<unknown>
  /** Makes an address of the cloud service absolute. */
  resolveUrl(url: string): string
  signal: { cancelled: boolean }
  maxPolls?: number
  sleep?(ms: Milliseconds): Promise<void>
}

export async function runPrepareAudioCycle(options: PrepareAudioOptions): Promise<RecoveryResult> {
  const { transcriptId, errorCode, failedSrc, request, resolveUrl, signal } = options
  const { maxPolls = PREPARE_AUDIO_MAX_POLLS, sleep = delay } = options
  for (let attempt = 0; attempt <= maxPolls; attempt++) {
    if (signal.cancelled) return { kind: 'cancelled' }
    const reply = await request(transcriptId, { reason: 'load_failed', errorCode }).then(
      parsePrepareAudioResponse,
      // Once the service has begun, a lost line is no reason to give up.
      (error: unknown): PreparedAudio =>
        attempt === 0
          ? { status: 'failed', error: `request_failed:${errorMessage(error)}` }
          : { status: 'preparing', etaSec: null },
    )
    if (signal.cancelled) return { kind: 'cancelled' }
    if (reply.status === 'failed') return { kind: 'failed', reason: reply.error }
    if (reply.status === 'ready') {
      const src = choosePreparedAudioSrc(reply, failedSrc, resolveUrl)
      return src ? { kind: 'ready', src } : { kind: 'failed', reason: 'no_new_source' }
    }
    if (attempt < maxPolls) await sleep(PREPARE_AUDIO_POLL_INTERVAL_MS)
  }
  return { kind: 'failed', reason: 'timeout' }
}

function parsePrepareAudioResponse(reply: unknown): PreparedAudio {
  if (!isRecord(reply)) return { status: 'failed', error: 'empty_response' }
  const text = (value: unknown) => (isNonEmptyText(value) ? value : undefined)
  if (reply.status === 'ready') {
    return {
      status: 'ready',
      audioUrl: text(reply.audioUrl),
      audioPresignedUrl: text(reply.audioPresignedUrl),
      storagePath: text(reply.storagePath),
    }
  }
  if (reply.status === 'preparing') {
    return { status: 'preparing', etaSec: typeof reply.etaSec === 'number' ? reply.etaSec : null }
  }
  return { status: 'failed', error: text(reply.error) ?? `unexpected_status:${reply.status}` }
}

/** Null when it would be the object that has just failed. */
function choosePreparedAudioSrc(
  { audioPresignedUrl, audioUrl }: ReadyAudio,
  failedSrc: string,
  resolveUrl: (url: string) => string,
): string | null {
  const proxied = audioUrl && failedSrc.includes(PROXY_PATH_MARKER) ? resolveUrl(audioUrl) : null
  const source = audioPresignedUrl ?? proxied
  return source && !isSameObject(source, failedSrc) ? source : null
}

/** Whether two addresses name one stored file, whatever their signatures. */
export function isSameObject(a: string, b: string): boolean {
  return new URL(a, location.origin).pathname === new URL(b, location.origin).pathname
}
