import { randomUUID } from 'node:crypto'
import type { NotesRow } from '@bridge/namespaces/notes'
import type { StagingId, UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { insertRow, pickColumns, replacing, updateRows } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValues, transaction } from '../statements'
import {
  ensureMeetingSessionExists,
  isMeetingOfAnotherUser,
  listMeetingsOfTranscript,
  meetingKeyOf,
} from './meeting-sessions'
import { withPictures } from './note-pictures'
import { findSaveQueueItemByTranscript } from './save-queue'

/** What is left out stays as it is stored. */
interface NotesToSave {
  rawContent: string
  enhancedContent?: string | null
  sectionsJson?: string | null
  lineTimesJson?: string | null
  notesKind?: NotesRow['notes_kind']
  /** Of the enhanced notes. Null is none. */
  templateId?: string | null
  /** Of the transcript that a model has written the enhanced notes from. Left out, they were only edited. */
  wordsCutAt?: string | null
}

/** Only the notes of the meeting and of its recording may say where a picture is stored: it is deleted with them. */
export function saveMeetingNotes(db: Db, meetingId: string, notes: NotesToSave): void {
  const now = Date.now()
  const given = Object.entries({
    raw_content: withPictures(db, notes.rawContent, meetingId),
    enhanced_content: notes.enhancedContent && withPictures(db, notes.enhancedContent, meetingId),
    sections_json: notes.sectionsJson,
    line_times_json: notes.lineTimesJson,
    notes_kind: notes.notesKind,
    updated_at: now,
  }).filter(([, value]) => value !== undefined && value !== null)
  const changes = {
    ...Object.fromEntries(given),
    ...(notes.templateId !== undefined && { template_id: notes.templateId }),
    ...(notes.wordsCutAt !== undefined && { words_cut_at: notes.wordsCutAt }),
  }
  const row = { ...changes, id: randomUUID(), meeting_session_id: meetingKeyOf(meetingId), created_at: now }
  transaction(db, () => {
    ensureMeetingSessionExists(db, meetingId)
    insertRow(
      db,
      'meeting_notes',
      row,
      `(meeting_session_id) ${replacing(...Object.keys(changes))}, version = version + 1`,
    )
  })
}

export function getMeetingNotes(db: Db, meetingId: string): NotesRow | null {
  return selectRow(db, 'SELECT * FROM meeting_notes WHERE meeting_session_id = ?', meetingKeyOf(meetingId))
}

/** Everything written about a recording made here: beside itself, and in the user's meetings that became it. */
export function listNotesOfRecording(db: Db, userId: UserId, stagingId: StagingId): NotesRow[] {
  return listNotesOfTranscript(db, userId, localStagingIdOf(stagingId))
}

export function listNotesOfTranscript(db: Db, userId: UserId, transcriptId: string): NotesRow[] {
  const meetingIds = [transcriptId, ...listMeetingsOfTranscript(db, transcriptId).map(({ id }) => id)]
  return meetingIds.flatMap((id) => (!isMeetingOfAnotherUser(db, userId, id) && getMeetingNotes(db, id)) || [])
}

/** By the recording's id, as its notes have it. They change with the notes. */
export function listNotesVersions(db: Db): Map<string, string> {
  const sql = `
    SELECT coalesce(transcript_id, meeting_sessions.id) AS id,
      group_concat(concat_ws(' ', meeting_notes.id, version, meeting_notes.updated_at, length(raw_content))) AS version
    FROM meeting_notes JOIN meeting_sessions ON meeting_sessions.id = meeting_session_id GROUP BY 1`
  return new Map(selectAll<{ id: string; version: string }>(db, sql).map(({ id, version }) => [id, version]))
}

/** For a change that the person did not type, so it is no new version. */
export function changeNotesTexts(db: Db, meetingId: string, texts: Partial<NotesRow>): void {
  const changes = pickColumns(texts, [
    'raw_content',
    'enhanced_content',
    'line_times_json',
    'template_id',
    'words_cut_at',
  ])
  updateRows(db, 'meeting_notes', changes, 'meeting_session_id = ?', meetingId)
}

/** For a recording that has another id again. What was written under the last one is the later text. */
export function carryNotes(db: Db, fromId: string, toId: string): void {
  const later = getMeetingNotes(db, fromId)
  if (!later) return
  const earlier = getMeetingNotes(db, toId)
  saveMeetingNotes(db, toId, {
    rawContent: later.raw_content || earlier?.raw_content || '',
    enhancedContent: later.enhanced_content,
    sectionsJson: later.sections_json,
    templateId: later.template_id ?? earlier?.template_id,
  })
}

export function deleteMeetingNotes(db: Db, meetingId: string): boolean {
  return execute(db, 'DELETE FROM meeting_notes WHERE meeting_session_id = ?', meetingKeyOf(meetingId)) > 0
}

/** The meetings in which the person typed something. Enhanced notes alone do not count. */
export function listMeetingsWithNotes(db: Db, meetingIds: string[]): string[] {
  const sql = `
    SELECT meeting_session_id FROM meeting_notes
    WHERE meeting_session_id IN (SELECT value FROM json_each(?)) AND trim(raw_content) <> ''`
  return selectValues(db, sql, JSON.stringify(meetingIds))
}

/** Never changes what the person typed. */
export function saveSummaryWriteUp(
  db: Db,
  meetingId: string,
  writeUp: string | null,
  templateId: string | null,
  wordsCutAt: string | null = null,
): void {
  transaction(db, () => {
    const notes = getMeetingNotes(db, meetingId)
    if (!notes || writeUp !== null) {
      saveMeetingNotes(db, meetingId, { rawContent: notes?.raw_content ?? '', enhancedContent: writeUp, wordsCutAt })
    }
    execute(
      db,
      'UPDATE meeting_notes SET template_id = ? WHERE meeting_session_id = ?',
      templateId,
      meetingKeyOf(meetingId),
    )
  })
}

/** The save-queue row is what ties a transcript to its meeting and to the user. */
export function lineTimesForTranscript(db: Db, userId: UserId, transcriptId: string): string | null {
  const key = meetingKeyOf(transcriptId)
  const save = findSaveQueueItemByTranscript(db, userId, key)
  if (!save) return null
  return getMeetingNotes(db, key)?.line_times_json ?? getMeetingNotes(db, save.id)?.line_times_json ?? null
}
