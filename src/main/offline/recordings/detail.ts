import type { LocalRecordingDetail } from '@bridge/namespaces/offline/queue'
import { getCachedTranscript } from '@main/database/cache/cached-transcripts'
import { readLocalActionItems } from '@main/database/local/action-items'
import { getArrivalTime } from '@main/database/local/audio-paths'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { latestSummaryJobFailure } from '@main/database/local/llm-queue'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, isTrashedSyncRow } from '@main/database/sync/pending-sync'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import type { StagingTranscript, TranscriptCheck } from '@shared/recordings/transcript'
import { readSpeakerNames } from '@shared/speakers/names'
import { parseQuorvelLLMOutput } from '@shared/summary/parse'
import * as z from 'zod'
import { recordingNotFound } from './for-recording'
import { findRecordingHere } from './here'
import { cleanSuggestedName } from './names'
import { readStagingFile } from './staging-file'
import { readStrandedRecording } from './stranded'

const log = createLogger('offline:queue')

const transcriptCheck = z.object({
  state: z.enum(['waiting', 'checking']),
  mode: z.enum(['full', 'gaps']),
  startedAt: z.number().nullable().catch(null),
  estimateMs: z.number().nonnegative().catch(0),
  percent: z
    .number()
    .transform((percent) => Math.min(100, Math.max(0, percent)))
    .nullable()
    .catch(null),
})

/** All that the reader shows of one of the user's recordings. */
export async function readLocalRecording(db: Db, userId: UserId, stagingId: StagingId) {
  const row = getSyncRowByStagingId(db, userId, stagingId)
  if (row) {
    const file = await readStagingFile(row.staging_json_path, stagingId)
    // In the Trash, the work on it stands still: nobody should wait for its end.
    const isEnriching = row.state === 'enriching' && !isTrashedSyncRow(row)
    return toDetail(db, userId, file, { isEnriching, createdAt: row.created_at })
  }
  const stranded = await readStrandedRecording(db, userId, stagingId)
  if (stranded) return toDetail(db, userId, stranded.file, { isEnriching: false, createdAt: stranded.startedAt })
  // In the account since: as it was sent, or as the model here last read it there.
  const arrived = findRecordingHere(db, userId, stagingId)
  if (!arrived) return recordingNotFound(stagingId)
  const transcriptId = arrived.server_transcript_id ?? ''
  const listedDate = Date.parse(String(getCachedTranscript(db, userId, transcriptId)?.createdAt))
  const createdAt = listedDate || (getArrivalTime(db, userId, transcriptId) ?? 0)
  const file = await readStagingFile(arrived.staging_json_path, stagingId)
  return toDetail(db, userId, file, { isEnriching: false, createdAt })
}

/** When the work on the speakers ended without rewriting the file, the names in it were only a first guess. */
export function shownSpeakerNames(file: StagingTranscript, isEnriching: boolean): Record<string, string> {
  return file.speakersPending === true && !isEnriching ? {} : readSpeakerNames(file.speakerNames)
}

function toDetail(
  db: Db,
  userId: UserId,
  file: StagingTranscript,
  state: Pick<LocalRecordingDetail, 'isEnriching' | 'createdAt'>,
): LocalRecordingDetail {
  const stagingId = file.clientStagingId
  const { enrichment, failure } = readSummary(db, userId, stagingId)
  const summary = enrichment ?? parseSummary(file.aiSummary?.content)
  const speakerNames = shownSpeakerNames(file, state.isEnriching)
  return {
    ...file,
    ...state,
    speakersPending: file.speakersPending === true && state.isEnriching,
    speakerNames,
    // A crash during the check leaves its state in the file.
    transcriptCheck: state.isEnriching ? parseTranscriptCheck(file.transcriptCheck) : null,
    suggestedName: cleanSuggestedName(summary.suggestedTranscriptName),
    oneLinerSummary: summary.oneLinerSummary || null,
    summaryMarkdown: summary.summaryMarkdown || null,
    summaryFailure: summary.summaryMarkdown ? null : failure,
    sentimentMarkdown: summary.sentimentMarkdown || null,
    topicLabels: summary.topicLabels.filter(isNonEmptyText),
    actionItems: readLocalActionItems(summary.parsedActionItems, speakerNames),
    chapters: readLocalChaptersForReader(db, stagingId),
  }
}

/** As the model wrote it, should a repair of the database have lost its row. */
function parseSummary(answer = '') {
  const { actionItems: parsedActionItems, ...parsed } = parseQuorvelLLMOutput(answer)
  const topicLabels: unknown[] = parsed.topicLabels
  return { ...parsed, topicLabels, summaryMarkdown: parsed.summaryMarkdown || answer, parsedActionItems }
}

/** A summary that cannot be read must not hide the words. */
function readSummary(db: Db, userId: UserId, stagingId: StagingId) {
  try {
    const enrichment = getLocalEnrichment(db, stagingId)
    const failure = latestSummaryJobFailure(db, userId, stagingId, enrichment?.generatedAt)?.errorText ?? null
    return { enrichment, failure }
  } catch (error) {
    log.warn(`the summary of ${stagingId} could not be read:`, error)
    return { enrichment: null, failure: null }
  }
}

function parseTranscriptCheck(record: unknown): TranscriptCheck | null {
  return transcriptCheck.safeParse(record).data ?? null
}
