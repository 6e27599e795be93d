/** The jobs of the language model. Only its queue writes here. */
import { CUT_SHORT, NEVER_STARTED } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import type { LlmContextUsage, LlmJobOwner, LlmJobPayload, LlmJobState, LlmQueueJobView } from '@shared/models/llm-job'
import { type Columns, insertRow, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'
import { parseRecord } from '../stored-json'
import { type ContextUsageColumns, contextUsageColumns, decodeContextUsage } from './context-usage'

interface LlmJobRow extends ContextUsageColumns {
  id: string
  user_id: LlmJobOwner
  source: string
  state: LlmJobState
  payload_json: string
  result_text: string | null
  error_text: string | null
  attempt_count: number
  elapsed_ms: number | null
  created_at: number
  updated_at: number
  llm_backend: string | null
  gpu_layers: number | null
  total_layers: number | null
}

interface LlmJobOutcome {
  resultText?: string
  errorText?: string
  elapsedMs?: number
  contextUsage?: LlmContextUsage
}

const RECENT_JOB_COUNT = 10

const TABLE = 'offline_llm_queue'
const IS_OPEN = "state IN ('pending', 'in_flight')"
const payloadField = (name: keyof LlmJobPayload) => `iif(json_valid(payload_json), payload_json ->> '${name}', NULL)`

const PRIORITY_RANK_SQL = `CASE ${payloadField('priority')} WHEN 'summary' THEN 0 WHEN 'background' THEN 2 ELSE 1 END`
const CLAIM_ORDER_SQL = `${PRIORITY_RANK_SQL}, created_at, rowid`
const CLAIM_ORDER_RESIDENT_FIRST_SQL = `coalesce(${payloadField('llmModelId')} = ?, 0) DESC, ${CLAIM_ORDER_SQL}`

export function insertLlmJob(
  db: Db,
  job: { id: string; userId: LlmJobOwner; source: string; payload: LlmJobPayload },
): void {
  const now = Date.now()
  const row = { id: job.id, user_id: job.userId, source: job.source, payload_json: JSON.stringify(job.payload) }
  insertRow(db, TABLE, { ...row, state: 'pending', created_at: now, updated_at: now })
}

export function hasLlmJob(db: Db, id: string): boolean {
  return selectValue(db, `SELECT 1 FROM ${TABLE} WHERE id = ?`, id) !== null
}

export function getLlmJob(db: Db, id: string): LlmJobRow | null {
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE id = ?`, id)
}

/** Which of these jobs runs next. Jobs for the model in memory go first. */
export function getNextLlmJob(db: Db, ids: string[], residentModelId: string | null): LlmJobRow | null {
  const next = `SELECT id FROM ${TABLE} WHERE state = 'pending' AND id IN (SELECT value FROM json_each(?))
    ORDER BY ${CLAIM_ORDER_RESIDENT_FIRST_SQL} LIMIT 1`
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE id = (${next})`, JSON.stringify(ids), residentModelId)
}

/** Returns false when the job no longer waits. */
export function claimLlmJob(db: Db, id: string): boolean {
  const claim = `UPDATE ${TABLE} SET state = 'in_flight', attempt_count = attempt_count + 1, updated_at = ?`
  return execute(db, `${claim} WHERE id = ? AND state = 'pending'`, Date.now(), id) > 0
}

/** Returns false for a job that has ended or is gone. */
export function setJobStatus(db: Db, id: string, state: LlmJobState, outcome: LlmJobOutcome = {}): boolean {
  const { resultText, errorText, elapsedMs, contextUsage } = outcome
  const changes = { state, result_text: resultText, error_text: errorText, elapsed_ms: elapsedMs }
  return updateRows(db, TABLE, { ...changes, ...contextColumns(contextUsage) }, `id = ? AND ${IS_OPEN}`, id) > 0
}

/** In claim order. */
export function listPendingLlmJobIds(db: Db, userId: LlmJobOwner): string[] {
  const pending = `SELECT id FROM ${TABLE} WHERE user_id = ? AND state = 'pending'`
  return selectValues(db, `${pending} ORDER BY ${CLAIM_ORDER_SQL}`, userId)
}

/** The running job, the waiting ones in claim order, then the latest that have ended. */
export function listLlmJobs(db: Db, userId: LlmJobOwner): LlmQueueJobView[] {
  const select = (rest: string, ...values: unknown[]) =>
    selectAll<LlmJobRow>(db, `SELECT * FROM ${TABLE} WHERE user_id = ? AND ${rest}`, userId, ...values)
  const ended = select(`NOT ${IS_OPEN} ORDER BY updated_at DESC, rowid DESC LIMIT ?`, RECENT_JOB_COUNT)
  return [
    ...select("state = 'in_flight'").map((row) => rowToView(row, 0)),
    ...select(`state = 'pending' ORDER BY ${CLAIM_ORDER_SQL}`).map((row, index) => rowToView(row, index + 1)),
    ...ended.map((row) => rowToView(row, null)),
  ]
}

/** The contexts, in tokens, that the model had in its latest jobs. */
export function listRecentContextSizes(db: Db, userId: UserId, llmModelId: string): number[] {
  const sql = `
    SELECT context_tokens FROM ${TABLE}
    WHERE user_id = ? AND context_tokens > 0 AND ${payloadField('llmModelId')} = ? ORDER BY updated_at DESC LIMIT 5`
  return selectValues(db, sql, userId, llmModelId)
}

/** Fails what an earlier process left unfinished. Returns the numbers of rows changed. */
export function recoverOrphanedLlmJobRows(db: Db): { inFlight: number; pending: number } {
  const fail = (state: LlmJobState, reason: string) =>
    updateRows(db, TABLE, { state: 'failed', error_text: reason }, 'state = ?', state)
  return transaction(db, () => ({
    inFlight: fail('in_flight', CUT_SHORT),
    pending: fail('pending', NEVER_STARTED),
  }))
}

/** Only each user's latest jobs keep their texts. */
export function dropTextsOfOldLlmJobs(db: Db): void {
  const ages = `SELECT id, row_number() OVER (PARTITION BY user_id ORDER BY updated_at DESC, rowid DESC) AS age
    FROM ${TABLE} WHERE NOT ${IS_OPEN}`
  dropTexts(db, `id IN (SELECT id FROM (${ages}) WHERE age > ?)`, RECENT_JOB_COUNT)
}

/** A job that names no recording, such as a page's question, may still quote the one that is being deleted. */
export function dropTextsOfUnlinkedLlmJobs(db: Db, userId: UserId): void {
  dropTexts(db, `user_id = ? AND NOT ${IS_OPEN} AND ${payloadField('clientStagingId')} IS NULL`, userId)
}

/** Removes prompts, transcripts and answers. Times, errors and counts stay. */
function dropTexts(db: Db, where: string, ...values: unknown[]): void {
  const texts = ['prompt', 'system', 'transcript', 'question', 'transcriptLineStarts'].map((name) => `'$.${name}'`)
  const withoutTexts = `iif(json_valid(payload_json), json_remove(payload_json, ${texts.join(', ')}), '{}')`
  const hasTexts = `result_text IS NOT NULL OR payload_json <> ${withoutTexts}`
  const update = `UPDATE ${TABLE} SET result_text = NULL, payload_json = ${withoutTexts}`
  execute(db, `${update} WHERE ${where} AND (${hasTexts})`, ...values)
}

/** Null unless the recording's latest summary job failed, and no summary was written since. */
export function latestSummaryJobFailure(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  summaryWrittenAt = 0,
): { errorText: string; failedAt: number } | null {
  const row = selectRow<Pick<LlmJobRow, 'state' | 'error_text' | 'updated_at'>>(
    db,
    `SELECT state, error_text, updated_at FROM ${TABLE}
     WHERE source = 'auto-enrich' AND user_id IN (?, 'global') AND ${payloadField('clientStagingId')} = ?
       AND NOT (state = 'cancelled' AND ${payloadField('besideWriteUp')} IS 1)
     ORDER BY created_at DESC, rowid DESC LIMIT 1`,
    userId,
    stagingId,
  )
  if (row?.state !== 'failed' || summaryWrittenAt >= row.updated_at) return null
  return { errorText: row.error_text?.trim() || 'unknown_error', failedAt: row.updated_at }
}

export function rowToView(row: LlmJobRow, position: number | null): LlmQueueJobView {
  return {
    jobId: row.id,
    userId: row.user_id,
    source: row.source,
    state: row.state,
    payload: { llmModelId: '', op: 'complete', ...parseRecord(row.payload_json) },
    resultText: row.result_text,
    errorText: row.error_text,
    attemptCount: row.attempt_count,
    elapsedMs: row.elapsed_ms,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    contextUsage: decodeRowContextUsage(row),
    position,
  }
}

function decodeRowContextUsage(row: LlmJobRow): LlmContextUsage | null {
  const usage = decodeContextUsage(row)
  if (!usage) return null
  return {
    ...usage,
    backend: row.llm_backend ?? undefined,
    gpuLayers: row.gpu_layers ?? undefined,
    totalLayers: row.total_layers ?? undefined,
  }
}

function contextColumns(usage?: LlmContextUsage): Columns {
  return {
    ...contextUsageColumns(usage),
    llm_backend: usage?.backend,
    gpu_layers: usage?.gpuLayers,
    total_layers: usage?.totalLayers,
  }
}

/** What the list of local work needs of a job. It holds none of the job's texts. */
export interface LlmJobOutline extends Pick<LlmJobRow, 'id' | 'source' | 'state' | 'elapsed_ms' | 'updated_at'> {
  op: string | null
  priority: string | null
  task: string | null
  subject: string | null
  progressGroup: string | null
  clientStagingId: StagingId | null
  transcriptChars: number
}

const OUTLINE_FIELDS = ['op', 'priority', 'task', 'subject', 'progressGroup', 'clientStagingId'] as const
const SELECT_OUTLINES = `
  SELECT id, source, state, elapsed_ms, updated_at, ${OUTLINE_FIELDS.map((name) => `${payloadField(name)} AS ${name}`).join(', ')},
    length(coalesce(${payloadField('transcript')}, ${payloadField('prompt')}, '')) AS transcriptChars
  FROM ${TABLE}`

/** The user's and the shared jobs: the running one, then the waiting ones in claim order. */
export function listOpenLlmJobOutlines(db: Db, userId: UserId): LlmJobOutline[] {
  const where = `user_id IN (?, 'global') AND ${IS_OPEN}`
  return selectAll(db, `${SELECT_OUTLINES} WHERE ${where} ORDER BY state = 'pending', ${CLAIM_ORDER_SQL}`, userId)
}

/** The latest jobs that this computer finished, whoever asked for them. */
export function listFinishedLlmJobOutlines(db: Db, limit: number): LlmJobOutline[] {
  const latest = `SELECT id FROM ${TABLE} WHERE state = 'complete' ORDER BY updated_at DESC LIMIT ?`
  return selectAll(db, `${SELECT_OUTLINES} WHERE id IN (${latest})`, limit)
}
