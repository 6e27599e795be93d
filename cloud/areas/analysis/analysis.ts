import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { ActionItem, CloudChapter, TopicTag } from '@shared/cloud/transcripts'
import type { ParsedActionItem } from '@shared/summary/action-items'

/** What a language model found in a whole transcript. */
export interface Analysis {
  oneLiner: string | null
  summaryMarkdown: string
  suggestedName: string | null
  sentimentMarkdown: string | null
  topicTags: TopicTag[]
  actionItems: ActionItem[]
}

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

/** What was done before stays done, and keeps its key. */
export function toActionItems(parsed: ParsedActionItem[], earlierItems: readonly ActionItem[] = []): ActionItem[] {
  return parsed.map(({ action, owner, due, priority }) => {
    const { key = randomUUID(), done = false } = earlierItems.find((item) => item.action === action) ?? {}
    return { key, action, owner: owner || null, due: due || null, done, priority }
  })
}

export function setActionItems(store: Store, transcriptId: string, items: ActionItem[]): void {
  const sql = 'UPDATE transcript_contents SET action_items_json = ? WHERE transcript_id = ?'
  store.run(sql, JSON.stringify(items), transcriptId)
}

export function setChapters(store: Store, transcriptId: string, chapters: CloudChapter[]): void {
  const sql = 'UPDATE transcript_contents SET chapters_json = ? WHERE transcript_id = ?'
  store.run(sql, JSON.stringify(chapters), transcriptId)
}
