import type { Db } from '@main/database/statements'
import { applyVocabularySpellings } from '@main/offline/text/vocabulary/apply-spellings'
import { readSpellingTerms } from '@main/offline/text/vocabulary/terms'
import type { StagingId, UserId } from '@shared/ids'
import { type BuiltSummaryPrompt, buildSummaryPrompt } from '@shared/summary/build-prompt'
import { isWrittenUpBySave, readLocalSummaryStyle, resolveSummaryInputs } from './inputs'

export interface SummaryPlanRequest {
  userId: UserId
  clientStagingId: StagingId
  transcriptText: string
  meetingTitle: string
  /** Absent: the stored choice. Null: no template. */
  templateId?: string | null
  notesInAccount?: string | null
}

/** The prompts for one recording, from its notes, its template, the summary style and the person's spellings. */
export interface SummaryPlan {
  templateId: string | null
  combined: BuiltSummaryPrompt
  /** Only when the person typed notes, and the meeting's save does not write them up. */
  writeUp?: BuiltSummaryPrompt & { notes: string }
}

export async function planSummary(db: Db, request: SummaryPlanRequest): Promise<SummaryPlan> {
  const { text, relevantTerms } = await applyVocabularySpellings(request.transcriptText, readSpellingTerms(db))
  const { notes, templateId, blueprint } = resolveSummaryInputs(db, request)
  const input = {
    ...request,
    blueprint,
    transcriptText: text,
    vocabulary: relevantTerms,
    style: readLocalSummaryStyle(db),
  }
  const needsWriteUp = notes && !isWrittenUpBySave(db, request.userId, request.clientStagingId)
  return {
    templateId,
    combined: buildSummaryPrompt({ ...input, notes: '' }),
    writeUp: needsWriteUp ? { ...buildSummaryPrompt({ ...input, notes }), notes } : undefined,
  }
}
