/** What the person already has for a recording: the notes they typed and the template they chose. */
import { getCachedBlueprintById } from '@main/database/cache/blueprint-cache'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { getLocalEnrichmentRow } from '@main/database/local/enrichment'
import { getMeetingNotes, saveSummaryWriteUp } from '@main/database/meetings/meeting-notes'
import { findSaveQueueItemByTranscript } from '@main/database/meetings/save-queue'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { withLinesOfEnhancedNotes } from '@shared/notes/own-notes'
import { localStagingIdOf } from '@shared/recordings/ids'
import type { SummaryBlueprint } from '@shared/summary/blueprint'
import { mergeWriteUp } from '@shared/summary/enhanced-notes'
import { type SummaryStyle, summaryStyleOf } from '@shared/summary/styles'
import { ownNotesForSummary } from '@shared/summary/write-up'

const log = createLogger('offline-auto-enrich')

interface SummaryInputs {
  /** Empty when the person typed none. */
  notes: string
  templateId: string | null
  blueprint: SummaryBlueprint | null
}

export interface SummaryChoice {
  fromNotes: boolean
  writeUp: string
  templateId: string | null
  /** Of the transcript that the model has read. */
  wordsCutAt?: string
}

interface SummaryInputsRequest {
  userId: UserId
  clientStagingId: StagingId
  templateId?: string | null
  notesInAccount?: string | null
}

/** What was edited later wins over what was saved at Stop. A given `templateId` wins over both, also when it is null. */
export function resolveSummaryInputs(db: Db, request: SummaryInputsRequest): SummaryInputs {
  const key = localStagingIdOf(request.clientStagingId)
  const edited = absentIfFailing(() => getMeetingNotes(db, key))
  const saved = absentIfFailing(() => findSaveQueueItemByTranscript(db, request.userId, key))
  const inAccount = findSyncedTranscriptIdForStagingId(db, request.userId, request.clientStagingId)
  const editedThere = inAccount === null ? null : absentIfFailing(() => getMeetingNotes(db, inAccount))
  const notes = [request.notesInAccount, editedThere?.raw_content, edited?.raw_content, saved?.notes_markdown]
    .map((text) => ownNotesForSummary(text))
    .find(Boolean)
  const chosen = request.templateId === undefined ? edited?.template_id || saved?.template_id : request.templateId
  const templateId = chosen || null
  return { notes: notes ?? '', templateId, blueprint: blueprintFromCache(db, templateId) }
}

function blueprintFromCache(db: Db, templateId: string | null): SummaryBlueprint | null {
  const row = templateId ? absentIfFailing(() => getCachedBlueprintById(db, templateId)) : null
  if (!row) return null
  const sections = row.sections_json.filter(({ heading }) => heading.trim())
  return { name: row.name, meetingContext: row.meeting_context ?? '', sections }
}

export function readLocalSummaryStyle(db: Db): SummaryStyle {
  return summaryStyleOf(readSetting(db, 'summary_style'))
}

/**
 * A meeting's save has its notes written up at Stop, minutes before its first summary begins. That summary then needs no
 * write-up of its own. A later one was asked for, and does.
 */
export function isWrittenUpBySave(db: Db, userId: UserId, id: StagingId): boolean {
  const key = localStagingIdOf(id)
  const save = findSaveQueueItemByTranscript(db, userId, key)
  const isComing = save && !save.skip_enhance && !save.error_message && save.status !== 'complete'
  return !getLocalEnrichmentRow(db, id) && Boolean(isComing || getMeetingNotes(db, key)?.enhanced_content)
}

/**
 * Call it before the summary is stored. A plain summary without a template makes no notes row. A recording's first
 * summary leaves enhanced notes that came while it was written.
 */
export function storeSummaryChoice(db: Db, id: StagingId, choice: SummaryChoice): void {
  const { fromNotes, writeUp, templateId, wordsCutAt } = choice
  const key = localStagingIdOf(id)
  const notes = getMeetingNotes(db, key)
  const replacesNotes = fromNotes && (!notes?.enhanced_content || getLocalEnrichmentRow(db, id) !== null)
  const ownLines = withLinesOfEnhancedNotes(notes?.raw_content ?? '', notes?.enhanced_content)
  const merged = () => (ownLines.trim() ? mergeWriteUp(ownLines, writeUp) : writeUp)
  if (fromNotes || templateId || notes)
    saveSummaryWriteUp(db, key, replacesNotes ? merged() : null, templateId, wordsCutAt)
}

function absentIfFailing<Row>(read: () => Row | null): Row | null {
  try {
    return read()
  } catch (error) {
    log.warn('could not read an input of the summary:', error)
    return null
  }
}
