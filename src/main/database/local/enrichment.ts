/** What the model on this computer made of a recording. No owner: callers first find the user's pending-sync row. */
import type { ContextUsage, LocalEnrichment } from '@bridge/namespaces/offline/enrichment'
import { columnsOf } from '@node/sqlite/tables'
import type { StagingId } from '@shared/ids'
import { insertRow, replacing } from '../rows'
import { type Db, execute, selectAll, selectRow, transaction } from '../statements'
import { parseList } from '../stored-json'
import { type ContextUsageColumns, contextUsageColumns, decodeContextUsage } from './context-usage'

export type { ContextUsage, LocalEnrichment }

interface LocalEnrichmentRow extends ContextUsageColumns {
  staging_id: StagingId
  one_liner_summary: string | null
  suggested_transcript_name: string | null
  summary_markdown: string | null
  topics_markdown: string | null
  sentiment_markdown: string | null
  action_items_markdown: string | null
  /**
   * This and the next two hold JSON arrays as text, which `getLocalEnrichment` parses.
   */
  topic_tags: string | null
  topic_labels: string | null
  parsed_action_items: string | null
  /**
   * In milliseconds. Late writing is recognised by comparing it with the time the recording
   * arrived in the account, so it must move forward when the content is replaced.
   */
  generated_at: number
  model_id: string | null
  /**
   * Null while this result has not been sent to the account.
   */
  synced_to_cloud_at: number | null
}

/** Replaces the whole of an earlier run, which makes it unsent again. */
export function saveLocalEnrichment(
  db: Db,
  input: Pick<LocalEnrichment, 'stagingId'> & Partial<LocalEnrichment>,
): void {
  // Each key is present even if the input leaves its value undefined, so `Object.keys(row)` below
  // names the full set of columns for the conflict clause. Missing lists are stored as '[]', and a
  // missing time becomes the present one.
  const row = {
    staging_id: input.stagingId,
    one_liner_summary: input.oneLinerSummary,
    suggested_transcript_name: input.suggestedTranscriptName,
    summary_markdown: input.summaryMarkdown,
    topics_markdown: input.topicsMarkdown,
    sentiment_markdown: input.sentimentMarkdown,
    action_items_markdown: input.actionItemsMarkdown,
    topic_tags: JSON.stringify(input.topicTags ?? []),
    topic_labels: JSON.stringify(input.topicLabels ?? []),
    parsed_action_items: JSON.stringify(input.parsedActionItems ?? []),
    generated_at: input.generatedAt ?? Date.now(),
    model_id: input.modelId,
    synced_to_cloud_at: input.syncedToCloudAt,
    ...contextUsageColumns(input.contextUsage),
  }
  insertRow(db, 'local_transcript_enrichment', row, `(staging_id) ${replacing(...Object.keys(row))}`)
}

/**
 * Gives the columns as stored, with lists still as JSON text; `getLocalEnrichment` turns them into
 * the shared shape.
 */
export function getLocalEnrichmentRow(db: Db, stagingId: StagingId): LocalEnrichmentRow | null {
  return selectRow(db, 'SELECT * FROM local_transcript_enrichment WHERE staging_id = ?', stagingId)
}

export function getLocalEnrichment(db: Db, stagingId: StagingId): LocalEnrichment | null {
  const row = getLocalEnrichmentRow(db, stagingId)
  if (!row) return null
  return {
    stagingId,
    oneLinerSummary: row.one_liner_summary,
    suggestedTranscriptName: row.suggested_transcript_name,
    summaryMarkdown: row.summary_markdown,
    topicsMarkdown: row.topics_markdown,
    sentimentMarkdown: row.sentiment_markdown,
    actionItemsMarkdown: row.action_items_markdown,
    topicTags: parseList(row.topic_tags),
    topicLabels: parseList(row.topic_labels),
    parsedActionItems: parseList(row.parsed_action_items),
    generatedAt: row.generated_at,
    modelId: row.model_id,
    syncedToCloudAt: row.synced_to_cloud_at,
    contextUsage: decodeContextUsage(row),
  }
}

/** They change with every summary, and with every change of an action item. */
export function listEnrichmentVersions(db: Db): Map<StagingId, string> {
  // `concat_ws` skips nulls: a row generated at 1000 with the list '[]' has the version '1000 []',
  // and with a null list just '1000'. Including the list lets an edited action item change the
  // version while `generated_at` stays the same.
  const sql = `
    SELECT staging_id AS id, concat_ws(' ', generated_at, parsed_action_items) AS version FROM local_transcript_enrichment`
  return new Map(selectAll<{ id: StagingId; version: string }>(db, sql).map(({ id, version }) => [id, version]))
}

/** Puts a saved row back, which may be older than some of the table's columns. Without one there is none afterwards. */
export function restoreEnrichmentRow(db: Db, stagingId: StagingId, saved: Record<string, unknown> | null): void {
  // Deleting and inserting share one transaction, so a failed insert also brings back the row that
  // was deleted.
  transaction(db, () => {
    execute(db, 'DELETE FROM local_transcript_enrichment WHERE staging_id = ?', stagingId)
    // Leaving here ends only the callback: the deletion stands, and the recording has no
    // enrichment.
    if (!saved) return
    // The columns come from the table as it is now. A saved row without `gpu`-like later columns
    // gets null for them, and saved keys that the table does not have are dropped. The saved `id`
    // is not carried over.
    const names = columnsOf(db, 'local_transcript_enrichment').filter((name) => name !== 'id')
    const row = Object.fromEntries(names.map((name) => [name, saved[name] ?? null]))
    // `staging_id` comes last so that the argument wins over whatever the saved row holds.
    insertRow(db, 'local_transcript_enrichment', { ...row, staging_id: stagingId })
  })
}
