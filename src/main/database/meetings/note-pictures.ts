/**
 * The pictures that were put into the notes of a running meeting. Its notes and its save only say where they are, since a
 * picture has many megabytes and notes are saved every few seconds.
 */
import { randomUUID } from 'node:crypto'
import { hasStoredPictures, replaceStoredPictures, STORED_PICTURES } from '@shared/notes/pictures'
import { stagingIdOf } from '@shared/recordings/ids'
import { stagingIdFromLocalAudioPath } from '../local/audio-paths'
import { insertRow } from '../rows'
import { type Db, execute, selectRow, selectValue } from '../statements'
import { getMeetingSession, meetingKeyOf } from './meeting-sessions'

interface NotePicture {
  meeting_session_id: string
  /** Such as `image/png`. */
  type: string
  data: Buffer
}

/** Returns the source of the picture for the notes. The meeting must have its row. */
export function addNotePicture(db: Db, meetingId: string, picture: Pick<NotePicture, 'type' | 'data'>): string {
  const id = randomUUID()
  const row = { ...picture, id, meeting_session_id: meetingKeyOf(meetingId), created_at: Date.now() }
  insertRow(db, 'meeting_note_pictures', row)
  return STORED_PICTURES + id
}

export function getNotePicture(db: Db, id: string): NotePicture | null {
  return selectRow(db, 'SELECT meeting_session_id, type, data FROM meeting_note_pictures WHERE id = ?', id)
}

/** Puts the pictures themselves into a text, except for those that are deleted no sooner than what belongs to `ownerId`. */
export function withPictures(db: Db, markdown: string, ownerId?: string): string {
  if (!hasStoredPictures(markdown)) return markdown
  const owner = ownerId && meetingKeyOf(ownerId)
  return replaceStoredPictures(markdown, (source, id) => {
    const picture = getNotePicture(db, id)
    if (!picture || (owner && isSameMeeting(db, picture.meeting_session_id, owner))) return source
    return dataUrlOf(picture)
  })
}

/** Whether `id` is the meeting, the recording that it became, or the cloud's copy of that. */
function isSameMeeting(db: Db, meetingId: string, id: string): boolean {
  if (meetingId === id) return true
  const transcriptId = getMeetingSession(db, meetingId)?.transcript_id
  return Boolean(transcriptId && recordingOf(db, transcriptId) === recordingOf(db, id))
}

/** The same for both ids of a recording that went to the cloud: its meeting names the new one, a late edit the old one. */
function recordingOf(db: Db, id: string): string {
  const sql = 'SELECT local_audio_path FROM local_audio_paths WHERE server_transcript_id = ?'
  return stagingIdOf(id) ?? stagingIdFromLocalAudioPath(selectValue<string>(db, sql, id) ?? '') ?? id
}

export function dataUrlOf({ type, data }: NotePicture): string {
  return `data:${type};base64,${data.toString('base64')}`
}

/** Pictures that the person took out of the notes again. Until the meeting has ended, Undo can bring them back. */
export function deleteUnusedPictures(db: Db, meetingId: string): void {
  const sql = `
    DELETE FROM meeting_note_pictures AS picture WHERE meeting_session_id = @id
      AND NOT EXISTS (
        SELECT 1 FROM meeting_notes WHERE meeting_session_id = @id AND instr(concat(raw_content, enhanced_content), picture.id)
      ) AND NOT EXISTS (
        SELECT 1 FROM meeting_save_queue save
        WHERE save.id = @id AND instr(concat(notes_markdown, enhanced_markdown), picture.id)
      )`
  execute(db, sql, { id: meetingKeyOf(meetingId) })
}
