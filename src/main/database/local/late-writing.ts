/**
 * What a model on this computer has written of a recording since its text went to the account, and the account does not
 * have: it is on its way there, or the recording was made private meanwhile.
 */
import type { LateWriting } from '@bridge/namespaces/transcript'
import type { SummaryExtras } from '@shared/cloud/local-recordings'
import type { StagingId, UserId } from '@shared/ids'
import { type Db, execute } from '../statements'
import { readLocalActionItems, withSpeakersAsOwners } from './action-items'
import { getArrivalTime, getLocalAudioPath, stagingIdFromLocalAudioPath } from './audio-paths'
import { getLocalChaptersRow, readLocalChaptersForReader } from './chapters'
import { getLocalEnrichment, type LocalEnrichment } from './enrichment'

export function readLateWriting(db: Db, userId: UserId, transcriptId: string): LateWriting | null {
  const stagingId = stagingIdFromLocalAudioPath(getLocalAudioPath(db, userId, transcriptId) ?? '')
  const arrivedAt = getArrivalTime(db, userId, transcriptId)
  if (!stagingId || arrivedAt === null) return null
  const summary = getLocalEnrichment(db, stagingId)
  const chapters = getLocalChaptersRow(db, stagingId)
  const isSummaryLate = summary?.summaryMarkdown && summary.generatedAt > arrivedAt && summary.syncedToCloudAt === null
  const areChaptersLate = chapters && chapters.generated_at > arrivedAt && chapters.synced_to_cloud_at === null
  if (!isSummaryLate && !areChaptersLate) return null
  return {
    clientStagingId: stagingId,
    summary: isSummaryLate ? { summaryMarkdown: summary.summaryMarkdown, ...summaryExtrasOf(summary) } : null,
    chapters: areChaptersLate ? readLocalChaptersForReader(db, stagingId) : null,
  }
}

/**
 * The keys of its action items are no other list's: whoever still sees an earlier list in the account must not tick
 * what stands in the same place of this one.
 */
export function summaryExtrasOf(summary: LocalEnrichment): SummaryExtras {
  const { generatedAt, parsedActionItems } = summary
  return {
    oneLinerSummary: summary.oneLinerSummary,
    suggestedTranscriptName: summary.suggestedTranscriptName,
    sentimentMarkdown: summary.sentimentMarkdown,
    topicLabels: summary.topicLabels.filter((label) => typeof label === 'string'),
    actionItems: withSpeakersAsOwners(readLocalActionItems(parsedActionItems)).map((item) => ({
      ...item,
      key: `${item.key}-${generatedAt}`,
    })),
  }
}

/** Nothing newer may have been written while it was sent. */
export function markWritingSent(
  db: Db,
  kind: 'summary' | 'chapters',
  stagingId: StagingId,
  writtenBefore: number,
): void {
  const table = kind === 'summary' ? 'local_transcript_enrichment' : 'local_transcript_chapters'
  const sql = `UPDATE ${table} SET synced_to_cloud_at = ? WHERE staging_id = ? AND generated_at <= ?`
  execute(db, sql, Date.now(), stagingId, writtenBefore)
}

/** What was there before has come back: it is newer than what the account has. */
export function markWritingChanged(db: Db, stagingId: StagingId): void {
  for (const table of ['local_transcript_enrichment', 'local_transcript_chapters']) {
    const sql = `UPDATE ${table} SET synced_to_cloud_at = NULL, generated_at = ? WHERE staging_id = ?`
    execute(db, sql, Date.now(), stagingId)
  }
}
