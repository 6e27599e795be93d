import type { Db } from '@main/database/statements'
import { readSpellingTerms } from '@main/offline/text/vocabulary/terms'
import type { StagingId, UserId } from '@shared/ids'
import { readLocalSummaryStyle, resolveSummaryInputs } from './inputs'
import { type BuiltSummaryPrompt, buildSummaryPrompt } from './prompt'

export interface SummaryPlanRequest {
  userId: UserId
  clientStagingId: StagingId
  transcriptText: string
  meetingTitle: string
  /** Absent: the stored choice. Null: no template. */
  templateId?: string | null
}

/** The prompts for one recording, from its notes, its template, the summary style and the person's spellings. */
export interface SummaryPlan {
  templateId: string | null
  combined: BuiltSummaryPrompt
  /** Only when the person typed notes. */
  writeUp?: BuiltSummaryPrompt & { notes: string }
}

export function planSummary(db: Db, request: SummaryPlanRequest): SummaryPlan {
  const { notes, templateId, blueprint } = resolveSummaryInputs(db, request)
  const input = { ...request, blueprint, vocabulary: readSpellingTerms(db), style: readLocalSummaryStyle(db) }
  return {
    templateId,
    combined: buildSummaryPrompt({ ...input, notes: '' }),
    writeUp: notes ? { ...buildSummaryPrompt({ ...input, notes }), notes } : undefined,
  }
}
