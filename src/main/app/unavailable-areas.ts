/** What pages hear from an area that could not start, as happens without a database. The reason is in each refusal. */
import { offlineChapters } from '@bridge/namespaces/offline/chapters'
import { offlineCloudImprove } from '@bridge/namespaces/offline/cloud-improve'
import { hubCloudSummary, hubJobs, hubSpool, hubSummary } from '@bridge/namespaces/offline/hub'
import { offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { offlineRedo } from '@bridge/namespaces/offline/redo'
import { offlineStreaming } from '@bridge/namespaces/offline/streaming'
import { directTranscription, llmQueue } from '@bridge/namespaces/offline/transcribe'
import { postProcessing } from '@bridge/namespaces/post-processing'
import { transcriptToggles } from '@bridge/namespaces/transcript'
import { combineStops, type Stop } from '@main/lifecycle'
import { NO_REDO } from '@main/offline/editing/redo/start'
import { serveUnavailableHub } from '@main/offline/jobs/hub/serve'
import { EMPTY_LOCAL_WORK } from '@main/offline/jobs/local-work/snapshot'
import { serveSample } from '@main/offline/jobs/sample'
import { serve } from '@main/serve'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { refusal } from '@shared/results'
import * as z from 'zod'

/**
 * Maps the name of an area to a function that serves substitutes for its calls and returns the
 * Stop that removes them. The kind of answer differs by call: questions about state get an empty
 * or idle one, work that was asked for gets a refusal, and a few calls reject. Entries that set
 * `args` again do so because those calls take two arguments, while the helpers below declare one.
 */
const SERVE_UNAVAILABLE: Record<string, (reason: string) => Stop> = {
  'offline/llm/queue': (reason) =>
    serve(llmQueue, {
      llmRun: refusing(reason),
      llmTest: { ...refusing(reason), args: [z.any(), z.any()] },
      llmCancel: replying(false),
      llmQueuePaused: replying({ paused: false, reason: null, cpuRouted: false }),
    }),
  'offline/enrich': (reason) =>
    combineStops(
      serve(hubSummary, {
        rerunAutoEnrich: { ...refusing(reason), args: [z.any(), z.any()] },
        skipSummary: refusing(reason),
      }),
      serve(offlineChapters, { generate: refusing(reason), status: replying({ finishing: false, modelReady: false }) }),
    ),
  'offline/jobs/local-work': () => serve(offlineLocalWork, { snapshot: () => EMPTY_LOCAL_WORK }),
  'offline/jobs': (reason) =>
    combineStops(
      serveUnavailableHub(reason),
      serve(hubJobs, {
        cancelQueuedJob: replying({ ok: false }),
        retryFailedJob: refusing(reason),
        removeFailedJob: replying({ ok: false }),
        savedJobForRecording: replying(null),
      }),
      serve(hubSpool, {
        cloudSpoolBegin: rejecting(reason),
        cloudSpoolAppend: { ...rejecting(reason), args: [z.any(), z.any()] },
        cloudSpoolAbort: replying(undefined),
      }),
      serve(directTranscription, { start: rejecting(reason), testFixture: refusing(reason) }),
      serveSample(),
    ),
  'offline/post-processing': () => {
    // This area ignores the reason it is given and answers with a fixed text. The one refusal
    // serves every call here except getQueue, which replies with an empty list, so a page can show
    // the queue as it would any empty one.
    const refused = refusal('DB_NOT_AVAILABLE', 'main-process SQLite db handle not available')
    return combineStops(
      serve(postProcessing, {
        enqueue: replying(refused),
        enqueueBulk: replying(refused),
        estimateBulk: replying(refused),
        getQueue: replying([]),
        getJob: replying(refused),
        cancel: replying(refused),
        retry: replying(refused),
      }),
      serve(transcriptToggles, { applyQwen3TogglesMulti: replying(refused) }),
    )
  },
  'offline/editing/redo': (reason) =>
    serve(offlineRedo, {
      speakers: refusing(reason),
      transcript: refusing(reason),
      status: replying(NO_REDO),
      undo: refusing(reason),
      prepareSummary: refusing(reason),
    }),
  'offline/live-session': (reason) =>
    serve(offlineStreaming, {
      prewarm: replying({ ok: false, reason: 'no-model' }),
      // Nothing to undo, as prewarm above never succeeds.
      cancelPrewarm: () => {},
      start: replying(refusal('NO_DB', describe(reason))),
      sendPcm: replying({ ok: false }),
      setPreviewLive: replying({ ok: false }),
      stop: refusing(reason),
      cancel: refusing(reason),
      // Succeeds with null, because start is refused here and so no session exists that could be
      // released.
      release: () => ({ ok: true, released: null }),
      persist: replying({ ...refusal('WRITE_FAILED', describe(reason)), enqueued: false, hasAudio: false }),
    }),
  'sync/improve': (reason) =>
    serve(offlineCloudImprove, {
      status: replying(null),
      quote: refusing(reason),
      request: refusing(reason),
      cancel: refusing(reason),
      undo: refusing(reason),
    }),
  'sync/extras': (reason) => serve(hubCloudSummary, { writeSummaryWithCloud: refusing(reason) }),
}

/**
 * Returns undefined for a name that is not in the table. Nothing is served then, and there is
 * nothing to stop; the calls of such an area stay without an answer from here.
 */
export function serveUnavailableArea(name: string, reason: string): Stop | undefined {
  return SERVE_UNAVAILABLE[name]?.(reason)
}

/**
 * Lets any argument through, so that a page hears the prepared answer and not a complaint about
 * its input. Each call returns the same object. The `const` type parameter keeps literal types, so
 * `{ ok: false }` is typed with false and not boolean, and `satisfies` keeps `args` a tuple of
 * one.
 */
function replying<const Reply>(reply: Reply) {
  return { args: [z.any()] satisfies [z.ZodType], run: () => reply }
}

/**
 * The call resolves, and the refusal is its result: a page has to look at the result, as nothing
 * is thrown. The sentence is put together once, when the area is served.
 */
function refusing(reason: string) {
  return replying(refusal('DB_NOT_AVAILABLE', describe(reason)))
}

/**
 * Here the page's call fails with an error instead of resolving to a refusal. Only `args` is taken
 * from replying; its `run` is replaced, so the null never reaches a page. The error is made anew
 * for each call.
 */
function rejecting(reason: string) {
  return { ...replying(null), run: () => Promise.reject(new Error(describe(reason))) }
}

/**
 * Puts the reason into the shared sentence about local mode, so that refusals and rejections read
 * the same.
 */
function describe(reason: string): string {
  return fillMainString(FAILURE_SENTENCES.localModeNotStarted, { reason })
}
