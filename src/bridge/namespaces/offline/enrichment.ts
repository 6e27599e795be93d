/*
 * Fetches the enrichment kept for one recording, looked up by its staging id. A success can still
 * carry a null `row`, so a caller checks the `IpcResult` first and the row second.
 */
import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { request } from '../../operations'

export interface ContextUsage {
  promptTokens: number
  contextTokens: number
  droppedTokens: number
  truncated: boolean
}

export interface LocalEnrichment {
  stagingId: StagingId
  oneLinerSummary: string | null
  suggestedTranscriptName: string | null
  summaryMarkdown: string | null
  topicsMarkdown: string | null
  sentimentMarkdown: string | null
  actionItemsMarkdown: string | null
  /**
   * The elements of these three lists are `unknown`, so a reader has to narrow each one before
   * using it.
   */
  topicTags: unknown[]
  topicLabels: unknown[]
  parsedActionItems: unknown[]
  generatedAt: number
  modelId: string | null
  syncedToCloudAt: number | null
  contextUsage: ContextUsage | null
}

export const offlineEnrichment = {
  get: request<(clientStagingId: StagingId) => IpcResult<{ row: LocalEnrichment | null }>>('offline:enrichment:get'),
}
