import { request } from '../operations'

export interface NotesRow {
  id: string
  meeting_session_id: string
  raw_content: string
  enhanced_content: string | null
  sections_json: string | null
  version: number
  notes_kind: 'meeting' | 'upload-summary'
  created_at: number
  updated_at: number
  template_id: string | null
  line_times_json: string | null
}

/** A key is a meeting's id, or that of a recording. What a save does not name stays as it is stored. */
export const notes = {
  save: request<
    (key: string, markdown: string, lineTimesJson?: string, pictureLengths?: Record<string, number>) => { saved: true }
  >('notes:save'),
  /**
   * Adds a part to the text of a large picture. The bytes of its file are added as Base64, and a part of them that is not
   * the last has a multiple of three. A later `save` of this page may then write its name, and gives its length.
   */
  sendPicture: request<(name: string, part: Uint8Array, kind: 'text' | 'file') => void>('notes:send-picture'),
  forgetPictures: request<(names: string[]) => void>('notes:forget-pictures'),
  load: request<(key: string) => NotesRow | null>('notes:load'),
  lineTimes: request<(transcriptId: string) => string | null>('notes:line-times'),
  /** A `templateId` of null is none. */
  saveEnhanced:
    request<(key: string, markdown: string, sectionsJson: string, templateId?: string | null) => { saved: true }>(
      'notes:save-enhanced',
    ),
  listSessionsWithContent: request<(keys: string[]) => string[]>('notes:list-sessions-with-content'),
  delete: request<(key: string) => { deleted: boolean }>('notes:delete'),
}
