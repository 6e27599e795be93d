/*
 * Puts a job in the queue and turns its events into one promise. The listener is attached before
 * the job is enqueued, so no early event is lost, and it passes on only events that carry this
 * job's id. Cancelling and failing a stuck job merely ask the queue; the promise settles when the
 * matching event arrives, or when enqueueing throws. Failures resolve with ok false instead of
 * rejecting.
 */
import { combineStops } from '@main/lifecycle'
import { errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { CANCELLED } from '@shared/failure-texts'
import { MINUTE } from '@shared/time/durations'
import type { AwaitedLlmJobRequest, LlmJobResult } from './job'
import type { OfflineLLMQueue } from './queue'

/** Longer than the watchdog lets a running job stay silent. */
const DEFAULT_PENDING_TIMEOUT_MS = 15 * MINUTE

export function enqueueAndAwait(queue: OfflineLLMQueue, request: AwaitedLlmJobRequest): Promise<LlmJobResult> {
  const { userId, abortSignal, pendingTimeoutMs = DEFAULT_PENDING_TIMEOUT_MS } = request
  return new Promise((resolve) => {
    let jobId = ''
    const cancel = () => void queue.cancel(jobId, userId)
    const failIfStuck = () => {
      if (queue.isStuckFor(pendingTimeoutMs)) queue.failPending(jobId, userId, FAILURE_SENTENCES.languageModelStuck)
    }
    // Repeats, because the queue may not be stuck at the first check but later. The timer does not
    // keep the process alive.
    const deadline = pendingTimeoutMs > 0 ? setInterval(failIfStuck, pendingTimeoutMs).unref() : undefined
    const stop = combineStops(
      () => clearInterval(deadline),
      () => abortSignal?.removeEventListener('abort', cancel),
      queue.on('job-update', (event) => {
        if (event.jobId !== jobId) return
        if (event.type === 'complete') settle({ ok: true, text: event.text, elapsedMs: event.elapsedMs, jobId })
        else if (event.type === 'failed') settle({ ok: false, error: event.errorText, jobId })
        else if (event.type === 'cancelled') settle({ ok: false, error: CANCELLED, jobId })
        else if (event.type === 'progress') request.onToken?.(event.chunk)
        else if (event.type === 'generation-progress') {
          const { thoughtTokens, responseTokens, thoughtBudget, elapsedMs } = event
          request.onGenerationProgress?.({ thoughtTokens, responseTokens, thoughtBudget, elapsedMs })
        }
      }),
    )
    // Detaches the timer and both listeners first, so nothing of a finished job stays behind on a
    // long-lived signal or queue.
    const settle = (result: LlmJobResult) => {
      stop()
      resolve(result)
    }

    try {
      abortSignal?.addEventListener('abort', cancel)
      // The id arrives through a callback so that it is set here before the caller hears of it.
      queue.enqueue(request, (id) => {
        jobId = id
        request.onJobId?.(id)
      })
      // A signal that was aborted earlier fires no more events, so it is checked by hand, and only
      // now that there is an id to cancel.
      if (abortSignal?.aborted) cancel()
    } catch (error) {
      settle({ ok: false, error: errorMessage(error), jobId })
    }
  })
}
