/** The notes of a meeting recorded on this computer, for its copy in the cloud. */
import { getMeetingNotes } from '@main/database/meetings/meeting-notes'
import { isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { findSaveQueueItemByTranscript } from '@main/database/meetings/save-queue'
import type { Db } from '@main/database/statements'
import type { StagingId, UserId } from '@shared/ids'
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

  const writeUps = rows.map((row) => row.enhanced_content ?? '').filter((text) => text.trim())
  const typed = rows.find((row) => row.raw_content?.trim() && !isSameText(row.raw_content, row.enhanced_content))
  const saved = writeUps.some((text) => isSameText(text, save?.notes_markdown)) ? null : save?.notes_markdown
  const notes = typed?.raw_content ?? saved
  if (!notes?.trim()) return null
  const [writeUp] = writeUps
  return {
    contentMarkdown: stripBase64ImagesForLLM(notes),
    enhancedContent: writeUp ? stripBase64ImagesForLLM(writeUp) : null,
  }
}

function isSameText(a: string, b: string | null | undefined): boolean {
  return stripAiMarkers(a).trim() === stripAiMarkers(b ?? '').trim()
}
