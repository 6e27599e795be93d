import { type ChaptersOutcome, offlineChapters } from '@bridge/namespaces/offline/chapters'
import { saveLocalChapters } from '@main/database/local/chapters'
import type { Db } from '@main/database/statements'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { createLogger } from '@node/log'
import { insideTrim } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import { CANCELLED } from '@shared/failure-texts'
import { refusal } from '@shared/results'
import { buildLocalChaptersPrompt } from '@shared/summary/chapters-prompt'
import { chaptersOfAnswer, chaptersTranscript } from '@shared/summary/chapters-transcript'
import { enrichmentPayload } from '../job-payload'
import { pickLocalChaptersModel } from '../model-choice'
import {
  catchUpWithCorrections,
  type EnrichedRecording,
  linesForModel,
  pushToOwner,
  readRecording,
  storeIfUnchanged,
  throwIfDeleted,
  wasDeleted,
} from '../recording'

const log = createLogger('local-chapters')

const NO_MODEL = refusal('NO_MODEL', 'No local AI model is installed.')
const WAS_CANCELLED = refusal('CANCELLED', CANCELLED)

export interface ChaptersRequest extends EnrichedRecording {
  /** The model to use when it is ready. */
  modelId?: string | null
}

/** One run, with its pushes. A run that fails leaves the earlier chapters. Never rejects. */
export async function writeLocalChapters(
  db: Db,
  queue: OfflineLLMQueue,
  request: ChaptersRequest,
): Promise<ChaptersOutcome> {
  const { clientStagingId } = request
  pushToOwner(request, offlineChapters.onStart, { clientStagingId })
  const outcome = await writeChapters(db, queue, request).catch((error: unknown) =>
    wasDeleted(error) ? WAS_CANCELLED : refusal('FAILED', errorMessage(error)),
  )
  if (!outcome.ok && outcome.code === 'FAILED') log.warn(`no chapters for ${clientStagingId}: ${outcome.error}`)
  pushToOwner(request, offlineChapters.onComplete, { clientStagingId, ...outcome })
  return outcome
}

async function writeChapters(db: Db, queue: OfflineLLMQueue, request: ChaptersRequest): Promise<ChaptersOutcome> {
  const modelId = pickLocalChaptersModel(db, request.modelId)
  if (!modelId) return NO_MODEL
  const file = await readRecording(request)
  const transcript = chaptersTranscript(linesForModel(file), file.durationSeconds)
  if (!transcript) return refusal('FAILED', 'This recording has no transcript to make chapters from.')

  throwIfDeleted(db, request)
  const run = await queue.enqueueAndAwait({
    userId: request.userId,
    source: 'local-chapters',
    payload: {
      ...enrichmentPayload(file, modelId, transcript.text),
      prompt: buildLocalChaptersPrompt(transcript),
      check: 'chapters',
      eachPart: true,
      priority: 'background',
      task: 'chapters',
      transcriptLineStarts: transcript.lineStarts,
    },
  })
  if (!run.ok && run.error === CANCELLED) return WAS_CANCELLED
  const { file: current, correct } = await catchUpWithCorrections(request, file)
  const chapters = chaptersOfAnswer(run.ok ? correct(run.text) : '', transcript, file.title)
  if (chapters.length === 0) return refusal('FAILED', run.ok ? 'the answer has no chapters' : run.error)

  const droppedTokens = queue.getStatus(run.jobId)?.contextUsage?.droppedTokens
  const isStored = await storeIfUnchanged(request, current, () => {
    saveLocalChapters(db, {
      stagingId: request.clientStagingId,
      chapters: insideTrim(chapters, current.trimInAccount),
      generatedAt: Date.now(),
      modelId,
      droppedTokens,
    })
    return null
  })
  return isStored ? { ok: true, count: chapters.length } : writeChapters(db, queue, request)
}
