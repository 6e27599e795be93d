/** What later areas add to the automatic summary. */
import type { StagingId } from '@shared/ids'
import type { ParsedActionItem } from '@shared/summary/action-items'
import type { EnrichedRecording } from '../recording'

export interface BuiltSummaryPrompt {
  prompt: string
  /** As it stands in the prompt, with the person's spellings. */
  transcript: string
}

/** The prompts for one recording, from its notes, its template, the summary style and the person's spellings. */
export interface SummaryPlan {
  templateId: string | null
  combined: BuiltSummaryPrompt
  /** Only when the person typed notes. `tidy` cleans the model's answer. */
  writeUp?: BuiltSummaryPrompt & { tidy(answer: string): string }
}

export interface SummaryPlanRequest {
  clientStagingId: StagingId
  transcriptText: string
  meetingTitle: string
  /** Absent: the stored choice. Null: no template. */
  templateId?: string | null
}

export interface SummaryFromNotes {
  planSummary(request: SummaryPlanRequest): SummaryPlan
  storeSummaryChoice(
    clientStagingId: StagingId,
    choice: { fromNotes: boolean; writeUp: string; templateId: string | null },
  ): void
  actionItemsFromWriteUp(writeUp: string): ParsedActionItem[]
  actionItemsMarkdownOf(items: ParsedActionItem[]): string
}

/** A skip whose name begins with `skipped_` may have further reasons. */
export type CloudFallbackOutcome = 'persisted' | 'unavailable' | 'failed' | `skipped_${string}`

/** Asks the cloud-AI gate first. When it stores a summary it pushes the completion; any other outcome is pushed for it. */
export type TryCloudFallback = (
  request: EnrichedRecording & SummaryPlanRequest & { abortSignal: AbortSignal },
) => Promise<CloudFallbackOutcome>
