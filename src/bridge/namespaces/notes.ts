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
  /** The `wordsCutAt` of the transcript that the enhanced notes were written from. */
  words_cut_at: string | null
}

/** A key is a meeting's id, or that of a recording. What a save does not name stays as it is stored. */
export const notes = {
  save: request<(key: string, markdown: string, lineTimesJson?: string) => { saved: true }>('notes:save'),
  /** The text with its pictures inside it, which can leave this computer. */
  withPictures: request<(markdown: string) => string>('notes:with-pictures'),
  load: request<(key: string) => NotesRow | null>('notes:load'),
  lineTimes: request<(transcriptId: string) => string | null>('notes:line-times'),
  /** A `templateId` of null is none. `wordsCutAt` is that of the transcript that a model has read. */
  saveEnhanced:
    request<
      (
        key: string,
        markdown: string,
        sectionsJson: string,
        templateId?: string | null,
        wordsCutAt?: string | null,
      ) => { saved: true }
    >('notes:save-enhanced'),
  listSessionsWithContent: request<(keys: string[]) => string[]>('notes:list-sessions-with-content'),
  delete: request<(key: string) => { deleted: boolean }>('notes:delete'),
}
