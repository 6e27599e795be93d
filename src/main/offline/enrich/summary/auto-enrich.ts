import { hubSummary } from '@bridge/namespaces/offline/hub'
import { runInBackground } from '@main/background'
import type { Db } from '@main/database/statements'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { CANCELLED, NO_MODEL_AT_ALL, NO_MODEL_READY } from '@shared/failure-texts'
import type { StagingId } from '@shared/ids'
import { stagingTooShortToSummarize } from '@shared/recordings/too-short'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { LocalChapters } from '../chapters/local-chapters'
import { largestReadyLlm, pickSummaryModel, prefersCloudAi } from '../model-choice'
import { type EnrichedRecording, pushToOwner, readRecording, wasDeleted } from '../recording'
import type { CloudFallbackOutcome, TryCloudFallback } from './cloud-fallback'
import { LocalSummary, type SummaryRequest } from './local-summary'

const log = createLogger('offline-auto-enrich')

/** Outcomes after which the missing model on this computer is what the person can mend. */
const NO_CLOUD_WRITER: CloudFallbackOutcome[] = [
  'unavailable',
  'skipped_disabled',
  'skipped_private',
  'skipped_no_auth',
  'skipped_no_model',
]

interface AutoEnrichRequest extends SummaryRequest {
  skipWhenTooShort?: boolean
}

interface AutoEnrichDecision {
  /** Whether the model on this computer was asked. */
  ran: boolean
  success?: boolean
  skippedReason?:
    | 'user_skipped'
    | 'empty_transcript'
    | 'too_short'
    | 'cloud_preference'
    | 'no_local_model'
    | 'unreadable'
  cloudFallback?: CloudFallbackOutcome
}

type Request = AutoEnrichRequest & { abortSignal: AbortSignal }

/** Writes a recording's summary after its transcription, and has its chapters follow. `stored`: there is a new one. */
export class AutoEnrich extends Emitter<{ stored: [EnrichedRecording] }> {
  readonly #skipped = new Set<StagingId>()
  /** Those of them for which a summary was being written, or was to be. */
  readonly #leftOut = new Set<StagingId>()
  readonly #runs = new Set<{ id: StagingId; controller: AbortController; ended: Promise<unknown> }>()
  #tryCloudFallback: TryCloudFallback | null = null

  constructor(
    private readonly db: Db,
    private readonly queue: OfflineLLMQueue,
    private readonly chapters: LocalChapters,
  ) {
    super()
  }

  setAutoEnrichCloudFallback(tryCloudFallback: TryCloudFallback | null): void {
    this.#tryCloudFallback = tryCloudFallback
  }

  /** Resolves when the summary is stored or given up; the chapters come later. Never rejects. */
  maybeAutoEnrich(request: AutoEnrichRequest): Promise<AutoEnrichDecision> {
    return this.#startRun(request.clientStagingId, (signal) =>
      this.#runAutoEnrich({ ...request, abortSignal: AbortSignal.any([signal, request.abortSignal ?? signal]) }),
    )
  }

  /** Stops the recording's runs and has `write`, which must not reject, take their place: Skip and Delete stop it too. */
  writeInstead<Result>(id: StagingId, write: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    this.stopSummary(id)
    this.clearSummarySkip(id)
    return this.#startRun(id, write)
  }

  /** For a recording whose automatic summary is turned off. */
  localChaptersWithoutSummary(recording: EnrichedRecording): void {
    this.#requestChapters(recording, null)
  }

  /** Stops every run of the recording, and refuses new ones until `clearSummarySkip`. */
  skipSummary(id: StagingId): void {
    this.#skipped.add(id)
    if (this.isWritingSummary(id)) this.#leftOut.add(id)
    this.stopSummary(id)
  }

  stopSummary(id: StagingId): void {
    for (const run of this.#runsOf(id)) run.controller.abort()
  }

  /** Returns whether a summary was left out by the skip. */
  clearSummarySkip(id: StagingId): boolean {
    this.#skipped.delete(id)
    return this.#leftOut.delete(id)
  }

  isSummarySkipped(id: StagingId): boolean {
    return this.#skipped.has(id)
  }

  isWritingSummary(id: StagingId): boolean {
    return this.#runsOf(id).some((run) => !run.controller.signal.aborted)
  }

  #startRun<Result>(id: StagingId, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const controller = new AbortController()
    if (this.isSummarySkipped(id)) {
      this.#leftOut.add(id)
      controller.abort()
    }
    // The completion of a stopped run must reach the pages before the start of the next one.
    const ended = Promise.all(this.#runsOf(id).map((earlier) => earlier.ended))
      .then(() => work(controller.signal))
      .finally(() => this.#runs.delete(run))
    const run = { id, controller, ended }
    this.#runs.add(run)
    return ended
  }

  async #runAutoEnrich(request: Request): Promise<AutoEnrichDecision> {
    try {
      const file = await readRecording(request)
      if (request.abortSignal.aborted)
        return this.#giveUp(request, CANCELLED, { ran: false, skippedReason: 'user_skipped' })
      if (!file.segments.some((segment) => segment.text.trim())) {
        pushFailure(request, 'empty_transcript')
        return { ran: false, skippedReason: 'empty_transcript' }
      }
      if (request.skipWhenTooShort && stagingTooShortToSummarize(file))
        return { ran: false, skippedReason: 'too_short' }
      const modelId = pickSummaryModel(this.db, request.userId)
      return await (modelId ? this.#runLocal(request, file, modelId) : this.#runCloud(request))
    } catch (error) {
      log.warn(`could not read ${request.clientStagingId}:`, error)
      pushFailure(request, 'unknown_error')
      return { ran: false, skippedReason: 'unreadable' }
    }
  }

  async #runLocal(request: Request, file: StagingTranscript, modelId: string): Promise<AutoEnrichDecision> {
    const { clientStagingId } = request
    pushToOwner(request, hubSummary.onAutoEnhanceStart, { clientStagingId, modelId })
    try {
      const onStored = () => this.emit('stored', request)
      await new LocalSummary({ db: this.db, queue: this.queue, onStored }, request, modelId).write(file)
    } catch (error) {
      const reason = wasDeleted(error) ? CANCELLED : errorMessage(error) || 'unknown_error'
      log.warn(`no summary for ${clientStagingId}: ${reason}`)
      return this.#giveUp(request, reason, { ran: true, success: false })
    }
    this.#requestChapters(request, modelId)
    pushToOwner(request, hubSummary.onAutoEnhanceComplete, { clientStagingId, ok: true })
    return { ran: true, success: true }
  }

  async #runCloud(request: Request): Promise<AutoEnrichDecision> {
    const attempt = this.#tryCloudFallback?.(request).catch((error: unknown) => {
      log.warn(`the cloud summary of ${request.clientStagingId} threw:`, error)
      return 'failed' as const
    })
    const cloudFallback = (await attempt) ?? 'unavailable'
    const skippedReason = prefersCloudAi(this.db) ? 'cloud_preference' : 'no_local_model'
    const decision = { ran: false, skippedReason, cloudFallback } as const
    if (cloudFallback === 'persisted') {
      this.emit('stored', request)
      this.#requestChapters(request, null)
      return decision
    }
    if (request.abortSignal.aborted) return this.#giveUp(request, CANCELLED, decision)
    const isModelMissing = skippedReason === 'no_local_model' && NO_CLOUD_WRITER.includes(cloudFallback)
    const missing = largestReadyLlm(this.db) ? NO_MODEL_READY : NO_MODEL_AT_ALL
    return this.#giveUp(request, isModelMissing ? missing : `cloud_${cloudFallback}`, decision)
  }

  /** A recording without a summary still gets its chapters. */
  #giveUp(recording: EnrichedRecording, reason: string, decision: AutoEnrichDecision): AutoEnrichDecision {
    this.#requestChapters(recording, null)
    pushFailure(recording, reason)
    return decision
  }

  #requestChapters({ userId, clientStagingId, stagingJsonPath }: EnrichedRecording, modelId: string | null): void {
    const request = { userId, clientStagingId, stagingJsonPath, modelId }
    runInBackground('[local-chapters] automatic chapters', () =>
      this.chapters.requestAutomaticLocalChapters(request, { summaryWritten: modelId !== null }),
    )
  }

  #runsOf(id: StagingId) {
    return [...this.#runs].filter((run) => run.id === id)
  }
}

function pushFailure(recording: EnrichedRecording, error: string): void {
  pushToOwner(recording, hubSummary.onAutoEnhanceComplete, {
    clientStagingId: recording.clientStagingId,
    ok: false,
    error,
  })
}
