/*
 * Sends one helper's request to the cloud service and turns whatever comes back into an outcome.
 * Consent is checked first, then the request runs under the caller's signal and a time limit. The
 * reply is read in a fixed order: rate limit, skipped scan, answer, failure. Errors thrown on the
 * way are caught and become 'aborted' or 'unreachable'.
 */
import { parseRateLimitResponse } from '@renderer/lib/ai/rate-limit'
import { fetchWithAuthRaw, readJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { getAIConsentState } from '@renderer/lib/consent'
import { NO_LANGUAGE_MODEL, type SkippedScanReply } from '@shared/cloud/ai'
import type { ApiErrorBody } from '@shared/cloud/errors'
import type { AiHelper } from '@shared/live-ai/helper'
import { MINUTE } from '@shared/time/durations'
import { failure, type HelperOutcome } from './helper-run'

/** The service's model may have to load first, and may run on a processor. */
const ANSWER_LIMIT_MS = 5 * MINUTE

/** Call it only after the cloud AI decision allowed it. Never rejects, and never opens the consent dialog. */
export async function runInCloud<Request, Answer>(
  helper: AiHelper<Request, Answer>,
  request: Request,
  signal?: AbortSignal,
): Promise<HelperOutcome<Answer>> {
  if ((await getAIConsentState(true)).status !== 'granted') return failure('no-consent')
  const limit = AbortSignal.timeout(ANSWER_LIMIT_MS)
  try {
    const reply = await fetchWithAuthRaw(apiPath`/meetings/${helper.name}`, {
      method: 'POST',
      body: JSON.stringify(request),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    })
    // The await matters: without it a body that cannot be parsed would reject outside this try,
    // and the promise to never reject would break.
    return await readOutcome(helper, reply)
  } catch (error) {
    // Only the caller's own cancel counts as aborted. When the time limit fires, this signal is
    // untouched and the outcome is 'unreachable'.
    if (signal?.aborted) return failure('aborted')
    console.warn(`[${helper.name}] cloud request failed:`, error)
    return failure('unreachable')
  }
}

async function readOutcome<Request, Answer>(
  helper: AiHelper<Request, Answer>,
  reply: Response,
): Promise<HelperOutcome<Answer>> {
  if (reply.status === 429) {
    const limit = await parseRateLimitResponse(reply)
    // The wait found by the parser is preferred, and the header is used when it gives none.
    return skipped('rate limit', limit?.retryAfter ?? Number(reply.headers.get('Retry-After')))
  }
  const body = await readJson<Partial<ApiErrorBody & SkippedScanReply>>(reply)
  // A skipped scan arrives with a success status, so it must be caught before the body is tried as
  // an answer.
  if (reply.ok && body.skipped) return skipped(body.skipped, body.retryAfter)
  // False for an error status, so an error body is never taken for an answer, whatever its shape.
  const answer = reply.ok && helper.shape(body)
  if (answer) return { answer, path: 'cloud' }
  console.warn(`[${helper.name}] no answer from the cloud: HTTP ${reply.status} ${body.code ?? ''}`)
  return failure(body.code === NO_LANGUAGE_MODEL ? 'no-model' : 'failed')
}

function skipped(reason: string, retryAfter: number | undefined): HelperOutcome<never> {
  return { answer: null, path: 'none', problem: 'skipped', reason, retryAfter }
}
