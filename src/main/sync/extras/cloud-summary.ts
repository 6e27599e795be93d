/** A local recording's summary, written by the cloud service from its text. */

import { setTimeout as sleep } from 'node:timers/promises'
import { hubSummary } from '@bridge/namespaces/offline/hub'
import { CloudError, requestCloud } from '@main/cloud/client'
import { tellServiceOfModels } from '@main/cloud/installed-models'
import { keepItemChanges, listLocalActionItems } from '@main/database/local/action-items'
import { type LocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import { type Db, transaction } from '@main/database/statements'
import { resolveSummaryInputs, storeSummaryChoice } from '@main/offline/enrich/notes/inputs'
import { pushToOwner, readRecording, storeIfUnchanged } from '@main/offline/enrich/recording'
import type { CloudFallbackOutcome } from '@main/offline/enrich/summary/cloud-fallback'
import { enrichmentOfSummary } from '@main/offline/enrich/summary/enrichment'
import { planRequestOf, type SummaryRequest } from '@main/offline/enrich/summary/local-summary'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { keepReplacedSummary } from '@main/offline/recordings/redo-backup'
import { createLogger } from '@node/log'
import { CLOUD_MODEL_ID, type InlineSummaryRequest, NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { errorMessage } from '@shared/errors'
import { CANCELLED } from '@shared/failure-texts'
import { isRecord } from '@shared/json'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { parseQuorvelLLMOutput } from '@shared/summary/parse'
import { MINUTE, SECOND } from '@shared/time/durations'
import { type LeaveRefusal, whyMayNotGoToCloudAi } from '../may-leave'
import { describeModels } from './installed-models'

const log = createLogger('offline-auto-enrich')

/**
 * A refusal with no entry here ends up as 'skipped_private' in findRefusal, so this table needs
 * only the reasons that deserve another outcome.
 */
const OUTCOME_OF_REFUSAL: Partial<Record<LeaveRefusal, NoSummary['outcome']>> = {
  owner_signed_out: 'skipped_no_auth',
  cloud_ai_off: 'skipped_disabled',
}

/**
 * Without `explicitOptIn` the request counts as automatic. writeSummaryWithCloudNow sets it
 * itself, whatever its caller passed.
 */
type Request = SummaryRequest & { abortSignal: AbortSignal; explicitOptIn?: boolean }

export type CloudSummaryResult = NoSummary | { outcome: 'persisted' }

const PATH = '/api/v1/protected/meetings/enhance-inline'
const ATTEMPT_TIMEOUT_MS = 2 * MINUTE
/**
 * Each entry allows one retry, so these two allow three attempts: one at once, one 2 seconds after
 * the first failure, one 8 seconds after the second.
 */
const BACKOFF_MS = [2 * SECOND, 8 * SECOND]

/**
 * A status that is missing here becomes 'failed'. 401 and 429 are retried first, so they are
 * looked up only once the waits are used up.
 */
const OUTCOME_OF_STATUS: Record<number, NoSummary['outcome']> = {
  400: 'skipped_validation',
  401: 'skipped_forbidden',
  403: 'skipped_forbidden',
  413: 'skipped_validation',
  422: 'skipped_validation',
  429: 'skipped_rate_limited',
}

interface NoSummary {
  outcome: Exclude<CloudFallbackOutcome, 'persisted'>
  /** What the service or the network said. */
  message?: string
}

interface SummaryAttempts {
  signal: AbortSignal
  /** Asked before each attempt. */
  findRefusal(): NoSummary | null
  /** The wait before each retry. */
  backoffMs?: number[]
}

export class AutoEnrichCloudFallback {
  constructor(
    private readonly db: Db,
    private readonly backoffMs?: number[],
  ) {}

  /** Pushes the completion only when the summary is stored. Starts over when the transcript was changed meanwhile. */
  async tryCloudFallback(request: Request): Promise<CloudSummaryResult> {
    // Asked before the file is read, so a refused recording costs no work. requestSummary asks
    // again before each attempt, because the answer may change during a wait.
    const refusal = this.findRefusal(request)
    if (refusal) return refusal
    // This copy is also what #store compares with later, so it must be the one from which the
    // request's text is taken.
    const file = await readRecording(request)
    const { transcriptText, meetingTitle } = planRequestOf(request, file)
    // The template id is stored beside the summary later, so it has to come from the same look-up
    // as the blueprint that is sent.
    const { blueprint, templateId } = resolveSummaryInputs(this.db, request)
    tellServiceOfModels(describeModels(this.db))

    const answer = await requestSummary(
      { transcriptText, meetingTitle, blueprint },
      { signal: request.abortSignal, backoffMs: this.backoffMs, findRefusal: () => this.findRefusal(request) },
    )
    const { clientStagingId } = request
    // A string here is never empty: requestSummary turns an empty reply into a NoSummary.
    if (typeof answer !== 'string') {
      log.warn(`no cloud summary for ${clientStagingId}: ${answer.message ?? answer.outcome}`)
      return answer
    }
    // False means that the words sent are no longer those of the recording. The new pass reads the
    // file afresh and asks for permission again. Passes are not counted, but an aborted signal
    // ends them in requestSummary.
    if (!(await this.#store({ ...request, templateId }, file, answer))) return this.tryCloudFallback(request)
    emitLocalRecordingsChanged()
    pushToOwner(request, hubSummary.onAutoEnhanceComplete, { clientStagingId, ok: true })
    return { outcome: 'persisted' }
  }

  /** For the person's own request. Never rejects. */
  async writeSummaryWithCloudNow(request: Request): Promise<CloudSummaryResult> {
    const { clientStagingId } = request
    // The start is pushed before anything can fail, and a completion follows it: tryCloudFallback
    // pushes the successful one, the code below the one with an error.
    pushToOwner(request, hubSummary.onAutoEnhanceStart, { clientStagingId, modelId: CLOUD_MODEL_ID })
    // An abort arrives here as a rejection too. It becomes 'failed', and the signal is then looked
    // at to tell a cancellation from a real failure.
    const result = await this.tryCloudFallback({ ...request, explicitOptIn: true }).catch((error: unknown) => {
      log.warn(`cloud summary on request threw for ${clientStagingId}: ${errorMessage(error)}`)
      return { outcome: 'failed' } as const
    })
    if (result.outcome !== 'persisted') {
      // For example, 'skipped_rate_limited' is pushed as 'cloud_skipped_rate_limited', but after
      // an abort the page gets CANCELLED whatever the outcome was.
      const error = request.abortSignal.aborted ? CANCELLED : `cloud_${result.outcome}`
      pushToOwner(request, hubSummary.onAutoEnhanceComplete, { clientStagingId, ok: false, error })
    }
    return result
  }

  /**
   * Takes a request without a signal, so that a caller can ask before it has started anything that
   * could be aborted.
   */
  findRefusal(request: Omit<Request, 'abortSignal'>): NoSummary | null {
    const reason = whyMayNotGoToCloudAi(this.db, request, request.explicitOptIn === true)
    if (!reason) return null
    log.info(`${request.clientStagingId} does not go to cloud AI: ${reason}`)
    return { outcome: OUTCOME_OF_REFUSAL[reason] ?? 'skipped_private' }
  }

  #store(request: Request, file: StagingTranscript, content: string): Promise<boolean> {
    const { clientStagingId: stagingId, templateId = null } = request
    // The callback gets the recording as it is now, and what it returns is the part of the file to
    // change.
    return storeIfUnchanged(request, file, async (current) => {
      // The signal may have fired after the reply came in. Checking before the first write leaves
      // the earlier summary as it was.
      request.abortSignal.throwIfAborted()
      // Has to come before the new summary is saved, or there would be nothing left to keep.
      await keepReplacedSummary(this.db, request.userId, current)
      const generatedAt = Date.now()
      // Read before saveLocalEnrichment writes the new items, since keepItemChanges needs the
      // earlier ones to carry the person's changes over.
      const earlierItems = listLocalActionItems(this.db, stagingId)
      // Summary, action items and template choice change together or not at all.
      transaction(this.db, () => {
        saveLocalEnrichment(this.db, { ...fieldsOf(content), stagingId, generatedAt, modelId: CLOUD_MODEL_ID })
        keepItemChanges(this.db, stagingId, earlierItems)
        storeSummaryChoice(this.db, stagingId, { fromNotes: false, writeUp: '', templateId })
      })
      const { wordsCutAt, trimInAccount } = current
      const trimmedAt = trimInAccount?.trimmedAt
      return { aiSummary: { content, model: CLOUD_MODEL_ID, generated_at: generatedAt, wordsCutAt, trimmedAt } }
    })
  }
}

/** An answer without a Summary section is kept whole, rather than replace the stored summary by nothing. */
function fieldsOf(markdown: string): Partial<LocalEnrichment> {
  const { summaryMarkdown, actionItems } = parseQuorvelLLMOutput(markdown)
  // The order matters: the two fields after the spread override those of enrichmentOfSummary.
  return {
    ...enrichmentOfSummary(markdown),
    summaryMarkdown: summaryMarkdown || markdown,
    parsedActionItems: actionItems,
  }
}

/** Returns the summary's Markdown, or why there is none. Rejects when `signal` fires or the user changes. */
async function requestSummary(body: InlineSummaryRequest, attempts: SummaryAttempts): Promise<string | NoSummary> {
  const { signal, backoffMs = BACKOFF_MS } = attempts
  // Also reached by each retry, so neither an abort nor a new refusal lets another attempt go out.
  signal.throwIfAborted()
  const refusal = attempts.findRefusal()
  if (refusal) return refusal
  try {
    const reply = await requestCloud(PATH, { method: 'POST', body, timeoutMs: ATTEMPT_TIMEOUT_MS, signal })
    // A reply of another shape, or one with only white space, becomes ''. That is returned as a
    // failure, not thrown, so it is not retried.
    const markdown = isRecord(reply) && typeof reply.enhancedMarkdown === 'string' ? reply.enhancedMarkdown.trim() : ''
    return markdown || { outcome: 'failed', message: 'The cloud service returned an empty summary.' }
  } catch (error) {
    // Anything but a CloudError goes up to the caller, which is how an abort rejects instead of
    // looking like a failed attempt.
    if (!(error instanceof CloudError)) throw error
    // With [2000, 8000] the first failure waits 2000 and hands on [8000], the second waits 8000
    // and hands on [], and the third finds no wait and gives up. The test is for undefined, since
    // a wait of 0 is still a retry.
    const [waitMs, ...laterWaits] = backoffMs
    if (waitMs === undefined || !isRetryableStatus(error.status)) return noSummaryAfter(error)
    // Rejects as soon as the signal fires, so a cancellation does not sit out the wait.
    await sleep(waitMs, undefined, { signal })
    return requestSummary(body, { ...attempts, backoffMs: laterWaits })
  }
}

/** 0 stands for no answer. After a start, the page may still be renewing the token that was refused. */
function isRetryableStatus(status: number): boolean {
  // 503 is tried again, for instance, while 403 or 413 ends the attempts at once.
  return [0, 401, 408, 425, 429].includes(status) || (status >= 500 && status <= 599)
}

/**
 * The code goes before the status: a missing language model is reported as such whichever status
 * came with it.
 */
function noSummaryAfter({ code, status, message }: CloudError): NoSummary {
  return { outcome: code === NO_LANGUAGE_MODEL ? 'skipped_no_model' : (OUTCOME_OF_STATUS[status] ?? 'failed'), message }
}
