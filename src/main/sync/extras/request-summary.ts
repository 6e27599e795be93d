/** Asks the cloud service for a summary, with a few retries. */
import { setTimeout as sleep } from 'node:timers/promises'
import { CloudError, requestCloud } from '@main/cloud/client'
import type { CloudFallbackOutcome } from '@main/offline/enrich/summary/cloud-fallback'
import { type InlineSummaryRequest, NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { isRecord } from '@shared/json'
import { MINUTE, SECOND } from '@shared/time/durations'

const PATH = '/api/v1/protected/meetings/enhance-inline'
const ATTEMPT_TIMEOUT_MS = 2 * MINUTE
const BACKOFF_MS = [2 * SECOND, 8 * SECOND]

const OUTCOME_OF_STATUS: Record<number, NoSummary['outcome']> = {
  400: 'skipped_validation',
  401: 'skipped_forbidden',
  403: 'skipped_forbidden',
  413: 'skipped_validation',
  422: 'skipped_validation',
  429: 'skipped_rate_limited',
}

export interface NoSummary {
  outcome: Exclude<CloudFallbackOutcome, 'persisted'>
  /** What the service or the network said. */
  message?: string
}

export interface SummaryAttempts {
  signal: AbortSignal
  /** Asked before each attempt. */
  findRefusal(): NoSummary | null
  /** The wait before each retry. */
  backoffMs?: number[]
}

/** Returns the summary's Markdown, or why there is none. Rejects when `signal` fires or the user changes. */
export async function requestSummary(
  body: InlineSummaryRequest,
  attempts: SummaryAttempts,
): Promise<string | NoSummary> {
  const { signal, backoffMs = BACKOFF_MS } = attempts
  signal.throwIfAborted()
  const refusal = attempts.findRefusal()
  if (refusal) return refusal
  try {
    const reply = await requestCloud(PATH, { method: 'POST', body, timeoutMs: ATTEMPT_TIMEOUT_MS, signal })
    const markdown = isRecord(reply) && typeof reply.enhancedMarkdown === 'string' ? reply.enhancedMarkdown.trim() : ''
    return markdown || { outcome: 'failed', message: 'The cloud service returned an empty summary.' }
  } catch (error) {
    if (!(error instanceof CloudError)) throw error
    const [waitMs, ...laterWaits] = backoffMs
    if (waitMs === undefined || !isRetryableStatus(error.status)) return noSummaryAfter(error)
    await sleep(waitMs, undefined, { signal })
    return requestSummary(body, { ...attempts, backoffMs: laterWaits })
  }
}

/** 0 stands for no answer. */
export function isRetryableStatus(status: number): boolean {
  return [0, 408, 425, 429].includes(status) || (status >= 500 && status <= 599)
}

function noSummaryAfter({ code, status, message }: CloudError): NoSummary {
  return { outcome: code === NO_LANGUAGE_MODEL ? 'skipped_no_model' : (OUTCOME_OF_STATUS[status] ?? 'failed'), message }
}
