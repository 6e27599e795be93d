/** The notes of a meeting recorded on this computer, for its copy in the cloud. */
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import { isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { findSaveQueueItemByTranscript } from '@main/database/meetings/save-queue'
import type { Db } from '@main/database/statements'
import { listSystemEventPayloads } from '@main/database/system-events'
import type { StagingId, UserId } from '@shared/ids'
import { isNonEmptyText, isRecord } from '@shared/json'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { localStagingIdOf } from '@shared/recordings/ids'

export const MEETING_NOTES_PUSHED_EVENT = 'meeting-notes-pushed'

export interface SyncedRecording {
  clientStagingId: StagingId
  serverTranscriptId: string
}

export interface NotesForCloud {
  /** What the person typed. Embedded pictures stay on this computer. */
  contentMarkdown: string
  /** What a model made of it. */
  enhancedContent: string | null
  /** Of the transcript that the model has read. */
  wordsCutAt?: string
  /** What it was written with. */
  templateId?: string
}

interface SettledNotes {
  /** The cloud transcripts that have the notes. */
  notes: Set<string>
  /** Those whose write-up is settled too. */
  done: Set<string>
}

/** Null when the person typed none: a write-up alone is not sent. */
export function readLocalMeetingNotes(
  db: Db,
  userId: UserId,
  { clientStagingId, serverTranscriptId }: SyncedRecording,
): NotesForCloud | null {
  const keys = [localStagingIdOf(clientStagingId), serverTranscriptId]
  const [save] = keys
    .flatMap((id) => findSaveQueueItemByTranscript(db, userId, id) ?? [])
    .sort((a, b) => b.created_at - a.created_at)
  const rows = [...keys, ...(save ? [save.id] : [])]
    .filter((id) => !isMeetingOfAnotherUser(db, userId, id))
    .flatMap((id) => getMeetingNotes(db, id) ?? [])
    .filter((row) => row.notes_kind !== 'upload-summary')

  const writeUps = rows.flatMap(({ enhanced_content: text, words_cut_at: wordsCutAt, template_id: templateId }) =>
    text?.trim() ? { text, wordsCutAt, templateId } : [],
  )
  const typed = rows.find((row) => row.raw_content?.trim() && !isSameText(row.raw_content, row.enhanced_content))
  const saved = writeUps.some(({ text }) => isSameText(text, save?.notes_markdown)) ? null : save?.notes_markdown
  const notes = typed?.raw_content ?? saved
  if (!notes?.trim()) return null
  const [writeUp] = writeUps
  return {
    contentMarkdown: stripBase64ImagesForLLM(notes),
    enhancedContent: writeUp ? stripBase64ImagesForLLM(writeUp.text) : null,
    wordsCutAt: writeUp?.wordsCutAt ?? undefined,
    templateId: writeUp?.templateId ?? undefined,
  }
}

/** So that no push is repeated. */
export function settledState(db: Db, userId: UserId): SettledNotes {
  const settled: SettledNotes = { notes: new Set(), done: new Set() }
  for (const payload of listSystemEventPayloads(db, userId, MEETING_NOTES_PUSHED_EVENT)) {
    if (!isRecord(payload) || !isNonEmptyText(payload.serverTranscriptId)) continue
    settled.notes.add(payload.serverTranscriptId)
    if (payload.writeUpSettled === true) settled.done.add(payload.serverTranscriptId)
  }
  return settled
}

function isSameText(a: string, b: string | null | undefined): boolean {
  return stripAiMarkers(a).trim() === stripAiMarkers(b ?? '').trim()
}
