/** How a prompt fitted the model's context. Jobs and summaries store it in the same columns. */
import type { ContextUsage } from '@bridge/namespaces/offline/enrichment'

export interface ContextUsageColumns {
  prompt_tokens: number | null
  context_tokens: number | null
  dropped_tokens: number | null
  context_truncated: number | null
}

/**
 * Without usage the fields are undefined, except that a null usage gives a null
 * `context_truncated`. A truncated prompt is stored as 1, any other as 0.
 */
export function contextUsageColumns(usage?: ContextUsage | null) {
  return {
    prompt_tokens: usage?.promptTokens,
    context_tokens: usage?.contextTokens,
    dropped_tokens: usage?.droppedTokens,
    context_truncated: usage && Number(usage.truncated),
  }
}

export function decodeContextUsage(row: ContextUsageColumns): ContextUsage | null {
  // Both counts are needed for a reading. Zero is a valid count, and a missing dropped count alone
  // becomes 0.
  if (row.prompt_tokens === null || row.context_tokens === null) return null
  return {
    promptTokens: row.prompt_tokens,
    contextTokens: row.context_tokens,
    droppedTokens: row.dropped_tokens ?? 0,
    truncated: row.context_truncated === 1,
  }
}
