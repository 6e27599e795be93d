/** What a new summary of a recording made here owes the cloud. */

import { notifyOutboundEnqueued } from '@main/cloud/enqueued'
import type { Db } from '@main/database/statements'
import * as queue from '@main/database/sync/cloud-sync-queue'
import { getSyncRowByStagingId, isCloudBound } from '@main/database/sync/pending-sync'
import type { LocalSummaryUpload } from '@shared/cloud/local-recordings'
import type { StagingId, UserId } from '@shared/ids'

interface Recording {
  userId: UserId
  clientStagingId: StagingId
}

export interface WrittenSummary {
  content: string
  model: string | null
  generatedAt: number
}

export type CloudCopyRequest =
  { enqueued: true } | { enqueued: false; reason: 'missing_offline_row' | 'private_scope' | 'already_synced' }

/** The job names the recording alone: its words are read when they are sent, as the person has left them by then. */
export function enqueueCloudSyncForCompletedAutoEnrich(
  db: Db,
  { userId, clientStagingId }: Recording,
): CloudCopyRequest {
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!row) return { enqueued: false, reason: 'missing_offline_row' }
  if (!isCloudBound(row)) return { enqueued: false, reason: 'private_scope' }
  if (row.server_transcript_id) return { enqueued: false, reason: 'already_synced' }
  const id = queue.transcriptJobIdOf(clientStagingId)
  queue.enqueueRow(db, id, userId, 'local_transcript_create', JSON.stringify({ clientStagingId }))
  return { enqueued: true }
}

/**
 * Joins two reports that come in either order: the recording is in the cloud, and its summary was written. The summary
 * then goes to the recording's copy, once.
 */
export class AutoEnrichResyncCoordinator {
  readonly #transcriptIds = new Map<StagingId, string>()
  readonly #summaries = new Map<StagingId, WrittenSummary & { userId: UserId }>()

  constructor(private readonly db: Db) {}

  recordSyncComplete(clientStagingId: StagingId, serverTranscriptId: string): void {
    this.#transcriptIds.set(clientStagingId, serverTranscriptId)
    this.#sendWhenBoth(clientStagingId)
  }

  recordAutoEnrichComplete({ userId, clientStagingId }: Recording, summary: WrittenSummary): void {
    if (!summary.content.trim()) return
    this.#summaries.set(clientStagingId, { ...summary, userId })
    this.#sendWhenBoth(clientStagingId)
  }

  #sendWhenBoth(clientStagingId: StagingId): void {
    const serverTranscriptId = this.#transcriptIds.get(clientStagingId)
    const summary = this.#summaries.get(clientStagingId)
    if (!serverTranscriptId || !summary) return
    this.#summaries.delete(clientStagingId)
    const { userId, content: summaryMarkdown, model, generatedAt } = summary
    const upload: LocalSummaryUpload = { serverTranscriptId, summaryMarkdown, model, generatedAt }
    const id = `cloud-sync-summary-${serverTranscriptId}-${generatedAt}`
    if (queue.enqueueRow(this.db, id, userId, 'local_transcript_summary_update', JSON.stringify(upload)))
      notifyOutboundEnqueued()
  }
}
