/** The service's answer to a question about a meeting. */
import { type CloudAiRecordingRef, cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { APIError } from '@renderer/lib/cloud/api-error'
import { postForText } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import { explainError } from '@renderer/lib/errors'
import { getT, type MessageKey } from '@renderer/lib/i18n'
import { isLiveMeetingStatus, type MeetingStatus } from '@renderer/meeting/state/meeting-state'
import { GATEWAY_MODEL_PREFIX } from '@shared/cloud/ai'
import type { AskModelProfile, MeetingQuestion } from '@shared/cloud/meeting-chat'
import { askWords } from './words'

/**
 * Used when a refusal for too many requests names no usable wait.
 */
const DEFAULT_RETRY_AFTER_SEC = 60

const TRANSPORT_FAILURES: Record<string, MessageKey<typeof askWords>> = {
  NETWORK_ERROR: 'meetingAskUnreachable',
  TIMEOUT: 'meetingAskSilent',
  STREAM_CUT: 'meetingAskCut',
}

export interface MeetingAskStreamRequest extends MeetingQuestion {
  /** As it was when the question was asked. */
  recording: CloudAiRecordingRef
  signal?: AbortSignal
}

/**
 * Only `STREAM` brings a sentence for the person. For the other codes the caller has to find the
 * words, with `retryAfterSec` as a whole number of seconds above zero.
 */
export type MeetingAskStreamError =
  | { code: 'STREAM'; message: string; serviceCode?: string }
  | { code: 'RATE_LIMIT'; retryAfterSec: number }
  | { code: 'ABORTED' }
  | { code: 'LOCAL_MODE' }

interface StreamHandlers {
  onChunk(piece: string): void
  onDone(result: { model: string }): void
  onError(error: MeetingAskStreamError): void
}

/** Ends with exactly one call of `onDone` or `onError`. */
export async function streamMeetingAnswer(
  { recording, signal, ...question }: MeetingAskStreamRequest,
  { onChunk, onDone, onError }: StreamHandlers,
): Promise<void> {
  // The gate is asked before anything is sent, so a refusal means that the question never left
  // this computer by this path.
  if (!(await cloudAiDecision(recording, 'ask')).allowed) return onError({ code: 'LOCAL_MODE' })
  // The failure handler is the second argument of `then` and not a later `catch`: an exception
  // thrown inside `onDone` would otherwise also call `onError`. An aborted signal decides before
  // the error is looked at, since a stop may surface as an error of another kind. `question` no
  // longer holds the recording or the signal.
  await postForText(apiPath`/meetings/ask-stream`, question, { signal, onChunk }).then(
    ({ model }) => onDone({ model }),
    (error: unknown) => onError(signal?.aborted ? { code: 'ABORTED' } : toStreamError(error)),
  )
}

export function askTierForStatus(status: MeetingStatus): AskModelProfile {
  return isLiveMeetingStatus(status) ? 'fast' : 'thorough'
}

/** Without a model the service chooses. */
export function cloudModelOrNone(pickerValue: string | undefined): string | undefined {
  // A value without the prefix is dropped and not passed on; one that has it keeps it.
  return pickerValue?.startsWith(GATEWAY_MODEL_PREFIX) ? pickerValue : undefined
}

function toStreamError(error: unknown): MeetingAskStreamError {
  const { t } = getT(askWords)
  if (!(error instanceof APIError)) {
    // The person gets only a general sentence here, so the log is where the cause can be found.
    console.warn('[MeetingAsk] the question failed:', error)
    return { code: 'STREAM', message: t('meetingAskFailed') }
  }
  if (error.status === 429) {
    // The header goes before the body. A missing header becomes 0, and a missing field or a date
    // becomes NaN; neither is above 0, so `find` passes over them. With no header and 12.4 in the
    // body, the wait is 13 seconds.
    const waits = [error.headers?.get('Retry-After'), error.body?.retryAfter].map(Number)
    return { code: 'RATE_LIMIT', retryAfterSec: Math.ceil(waits.find((wait) => wait > 0) ?? DEFAULT_RETRY_AFTER_SEC) }
  }
  // Failures of the connection have their own sentences; any other code is worded by
  // `explainError`.
  const key = TRANSPORT_FAILURES[error.code ?? '']
  return { code: 'STREAM', message: key ? t(key) : explainError(error, 'chat'), serviceCode: error.code }
}
