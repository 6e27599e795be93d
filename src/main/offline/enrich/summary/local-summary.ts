import type { LocalActionItem } from '@bridge/namespaces/offline/queue'
import { keepItemChanges, listLocalActionItems } from '@main/database/local/action-items'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { type LocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import { type Db, transaction } from '@main/database/statements'
import type { LlmJobResult } from '@main/offline/llm/queue/job'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { keepReplacedSummary } from '@main/offline/recordings/redo-backup'
import { lineStartsFromSegments } from '@node/llm/long-input/line-starts'
import { createLogger } from '@node/log'
import { cancelledError, errorMessage } from '@shared/errors'
import { CANCELLED, EMPTY_OUTPUT, PAST_TIME_LIMIT, UNUSABLE_ANSWER } from '@shared/failure-texts'
import type { LlmGenerationProgress } from '@shared/models/language-model'
import type { LlmJobPayload } from '@shared/models/llm-job'
import { nameFromFile } from '@shared/recordings/file-name'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { nameSpeakersInText } from '@shared/speakers/names'
import { withoutThoughts } from '@shared/summary/answer-text'
import { type BuiltSummaryPrompt, buildSummaryPrompt } from '@shared/summary/build-prompt'
import { polishLocalSummaryOutput } from '@shared/summary/polish'
import { reconstructTranscriptFromSegments } from '@shared/summary/transcript-text'
import { tidyWriteUp } from '@shared/summary/write-up'
import { enrichmentPayload } from '../job-payload'
import { type SummaryChoice, storeSummaryChoice } from '../notes/inputs'
import { planSummary, type SummaryPlan, type SummaryPlanRequest } from '../notes/plan'
import {
  catchUpWithCorrections,
  type EnrichedRecording,
  linesForModel,
  namesForAnswer,
  readRecording,
  storeIfUnchanged,
  throwIfDeleted,
} from '../recording'
import { enrichmentOfSummary, enrichmentOfWriteUp } from './enrichment'

const log = createLogger('offline-auto-enrich')

export interface SummaryRequest extends EnrichedRecording {
  /** Default: the recording's title or file name. */
  meetingTitle?: string
  /** Absent: the stored choice. Null: no template. */
  templateId?: string | null
  /** What the person typed, where the account may know it better than this computer. */
  notesInAccount?: string | null
  /** Also stops the run. */
  abortSignal?: AbortSignal
  onGenerationProgress?(progress: LlmGenerationProgress): void
}

interface Surroundings {
  db: Db
  queue: OfflineLLMQueue
  /** Called for each of the two answers: minutes lie between them, and a quit may take the second one. */
  onStored(): void
}

type Answer = LlmJobResult & { ok: true }

/** One recording's summary by the model on this computer. */
export class LocalSummary {
  /** Collected before each of the two answers is stored, which may word an item differently. The latest come first. */
  #earlierItems: LocalActionItem[] = []

  constructor(
    private readonly surroundings: Surroundings,
    private readonly request: SummaryRequest,
    private readonly modelId: string,
  ) {}

  /** Rejects with the reason that pages are told. Starts over when the transcript was cut or replaced meanwhile. */
  async write(file: StagingTranscript): Promise<void> {
    const plan = await this.#plan(planRequestOf(this.request, file))
    const isStored = plan.writeUp
      ? await this.#writeFromNotes(file, { ...plan, writeUp: plan.writeUp })
      : await this.#writeCombined(file, plan)
    if (!isStored) await this.write(await readRecording(this.request))
  }

  async #plan(request: SummaryPlanRequest): Promise<SummaryPlan> {
    try {
      return await planSummary(this.surroundings.db, request)
    } catch (error) {
      log.warn(`could not read notes for ${request.clientStagingId}: ${errorMessage(error)}`)
      const combined = buildSummaryPrompt({ ...request, notes: '', blueprint: null })
      return { templateId: request.templateId ?? null, combined }
    }
  }

  async #writeCombined(
    file: StagingTranscript,
    { combined, templateId }: SummaryPlan,
    besideWriteUp?: true,
  ): Promise<boolean> {
    const answer = await this.#generate(file, combined, { check: 'combined-summary', besideWriteUp })
    const { file: current, correct } = await catchUpWithCorrections(this.request, file)
    const content = correct(polishLocalSummaryOutput(answer.text))
    const choice = besideWriteUp ? null : { fromNotes: false, writeUp: '', templateId }
    const fields = enrichmentOfSummary(content, namesForAnswer(current))
    return this.#store(current, answer, { content, fields, choice })
  }

  /** The combined summary follows for its one-liner, name and topics. Without it the write-up is still a summary. */
  async #writeFromNotes(file: StagingTranscript, plan: Required<SummaryPlan>): Promise<boolean> {
    const answer = await this.#generate(file, plan.writeUp, { check: 'write-up' })
    const writeUp = tidyWriteUp(withoutThoughts(answer.text), plan.writeUp.notes)
    const { file: current, correct, relabel } = await catchUpWithCorrections(this.request, file)
    // The write-up itself is compared with the person's notes, so it stays as it was written.
    const fields = enrichmentOfWriteUp(correct(writeUp))
    if (!fields.summaryMarkdown) throw new Error(EMPTY_OUTPUT)
    // Notes are the person's to edit, so they hold the names themselves.
    const named = nameSpeakersInText(relabel(writeUp), namesForAnswer(current))
    const choice = { fromNotes: true, writeUp: named, templateId: plan.templateId }
    if (!(await this.#store(current, answer, { content: fields.summaryMarkdown, fields, choice }))) return false
    // Its prompt has the words of `file` too.
    return this.#writeCombined(file, plan, true).catch((error: unknown) => {
      log.warn(`no summary beside the write-up of ${file.clientStagingId}: ${errorMessage(error)}`)
      return true
    })
  }

  async #generate(
    file: StagingTranscript,
    { prompt, transcript }: BuiltSummaryPrompt,
    kind: Partial<LlmJobPayload>,
  ): Promise<Answer> {
    const { userId, abortSignal, onGenerationProgress } = this.request
    const lines = linesForModel(file)
    const lineStarts = lineStartsFromSegments(lines, reconstructTranscriptFromSegments(lines))
    const payload: LlmJobPayload = {
      ...enrichmentPayload(file, this.modelId, transcript),
      ...kind,
      prompt,
      priority: 'summary',
      task: 'summary',
      transcriptLineStarts: lineStarts ?? undefined,
    }
    const result = await runEnrichWithOneRetry(() => {
      this.#throwIfStopped()
      return this.surroundings.queue.enqueueAndAwait({
        userId,
        source: 'auto-enrich',
        payload,
        abortSignal,
        onGenerationProgress,
      })
    })
    if (!result.ok) throw new Error(result.error)
    return result
  }

  async #store(
    file: StagingTranscript,
    { jobId }: Answer,
    summary: {
      content: string
      fields: Partial<LocalEnrichment>
      choice: SummaryChoice | null
    },
  ): Promise<boolean> {
    const { db, queue } = this.surroundings
    const { request, modelId } = this
    const stagingId = request.clientStagingId
    const isStored = await storeIfUnchanged(request, file, async (current) => {
      this.#throwIfStopped()
      // The answer beside a write-up belongs to the same new summary.
      if (summary.choice) await keepReplacedSummary(db, request.userId, current)
      this.#earlierItems.unshift(...listLocalActionItems(db, stagingId))
      const generatedAt = Date.now()
      const { wordsCutAt, trimInAccount } = current
      const contextUsage = queue.getStatus(jobId)?.contextUsage
      transaction(db, () => {
        if (summary.choice) storeSummaryChoice(db, stagingId, { ...this.#choiceFor(summary.choice), wordsCutAt })
        saveLocalEnrichment(db, { ...summary.fields, stagingId, generatedAt, modelId, contextUsage })
        keepItemChanges(db, stagingId, this.#earlierItems)
      })
      return {
        aiSummary: {
          content: summary.content,
          model: modelId,
          generated_at: generatedAt,
          wordsCutAt,
          trimmedAt: trimInAccount?.trimmedAt,
        },
      }
    })
    if (isStored) {
      emitLocalRecordingsChanged()
      this.surroundings.onStored()
    }
    return isStored
  }

  /** The notes of a recording in the account are written there. Those here would count as a late edit. */
  #choiceFor(choice: SummaryChoice): SummaryChoice {
    const { userId, clientStagingId } = this.request
    const isInAccount = findSyncedTranscriptIdForStagingId(this.surroundings.db, userId, clientStagingId) !== null
    return isInAccount ? { ...choice, fromNotes: false } : choice
  }

  #throwIfStopped(): void {
    if (this.request.abortSignal?.aborted) throw cancelledError()
    throwIfDeleted(this.surroundings.db, this.request)
  }
}

export function planRequestOf(request: SummaryRequest, file: StagingTranscript): SummaryPlanRequest {
  return {
    userId: request.userId,
    clientStagingId: request.clientStagingId,
    transcriptText: reconstructTranscriptFromSegments(linesForModel(file)),
    meetingTitle: request.meetingTitle || file.title || nameFromFile(file.sourceFilename) || '',
    templateId: request.templateId,
    notesInAccount: request.notesInAccount,
  }
}

function isGenerationCeilingError(error: string): boolean {
  return error.startsWith(PAST_TIME_LIMIT)
}

async function runEnrichWithOneRetry(run: () => Promise<LlmJobResult>): Promise<LlmJobResult> {
  const first = await run()
  if (first.ok || first.error === CANCELLED || isGenerationCeilingError(first.error)) return first
  // The job has written it twice already, and whatever the person asks meanwhile waits.
  if (first.error.startsWith(UNUSABLE_ANSWER)) return first
  log.warn(`the summary failed (${first.error}); running it once more`)
  return run()
}
