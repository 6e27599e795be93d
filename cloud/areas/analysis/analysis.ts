/*
 * Stores the results of an analysis and reads open action items back. The results are spread over
 * `transcripts` and `transcript_contents`, with lists kept as JSON that is replaced as a whole,
 * while token counts add up.
 */
import { nameSpeakersInItems } from '@cloud/areas/transcripts/replies'
import type { Store } from '@cloud/store/store'
import type { OpenActionItem, OpenActionItemsReply } from '@shared/cloud/calendar'
import type { ActionItem, CloudChapter, LlmUsage } from '@shared/cloud/transcripts'
import type { Analysis } from '@shared/summary/analysis'

/**
 * Both tables change in one transaction, so a reader never meets a new summary with old action
 * items. The stored items are overwritten: ticks and edits last only if `analysis` already
 * contains them.
 */
export function setAnalysis(store: Store, transcriptId: string, analysis: Analysis): void {
  const labels = analysis.topicTags.map(({ label }) => label)
  store.transaction(() => {
    store.run(
      `UPDATE transcripts SET one_liner = ?, summary_markdown = ?, suggested_name = ?, topics_json = ? WHERE id = ?`,
      analysis.oneLiner,
      analysis.summaryMarkdown,
      analysis.suggestedName,
      JSON.stringify(labels),
      transcriptId,
    )
    store.run(
      `UPDATE transcript_contents SET sentiment_markdown = ?, topic_tags_json = ?, action_items_json = ?
       WHERE transcript_id = ?`,
      analysis.sentimentMarkdown,
      JSON.stringify(analysis.topicTags),
      JSON.stringify(analysis.actionItems),
      transcriptId,
    )
  })
}

/**
 * The counts grow and the model's name is replaced: 100 input tokens and then 40 make 140, under
 * the name of the later model.
 */
export function addLlmUsage(store: Store, transcriptId: string, usage: LlmUsage): void {
  store.run(
    `UPDATE transcript_contents
     SET llm_model = ?, llm_input_tokens = llm_input_tokens + ?, llm_output_tokens = llm_output_tokens + ?
     WHERE transcript_id = ?`,
    usage.model,
    usage.inputTokens,
    usage.outputTokens,
    transcriptId,
  )
}

/**
 * Takes the full list, as an item left out is lost.
 */
export function setActionItems(store: Store, transcriptId: string, items: ActionItem[]): void {
  const sql = 'UPDATE transcript_contents SET action_items_json = ? WHERE transcript_id = ?'
  store.run(sql, JSON.stringify(items), transcriptId)
}

/** Of all recordings, the newest first. */
export function listOpenActionItems(store: Store, userId: string, limit: number): OpenActionItemsReply {
  // Shared by both queries, so the list and the total follow the same conditions.
  const from = `
    FROM open_action_items AS item JOIN transcripts ON transcripts.id = transcript_id
    JOIN work_sessions AS session ON session.id = session_id
    WHERE user_id = ? AND deleted_at IS NULL`
  // `limit` cuts the list but not the total: with 30 open items and a limit of 10, `openTotal` is
  // still 30. Sorting by session after the date keeps the items of recordings with the same date
  // together.
  return {
    items: nameSpeakersInItems(
      store.all<OpenActionItem & { speakers_json: string }>(
        `SELECT transcript_id AS transcriptId, key, action, owner, due, name AS recordingName, created_at AS recordingAt,
           speakers_json
         ${from} ORDER BY created_at DESC, session.id, position LIMIT ?`,
        userId,
        limit,
      ),
    ),
    openTotal: store.one<{ count: number }>(`SELECT count(*) AS count ${from}`, userId).count,
  }
}

export function setChapters(store: Store, transcriptId: string, chapters: CloudChapter[]): void {
  const sql = 'UPDATE transcript_contents SET chapters_json = ? WHERE transcript_id = ?'
  store.run(sql, JSON.stringify(chapters), transcriptId)
}
