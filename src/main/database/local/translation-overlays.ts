/** A translation made on this computer of a cloud transcript, one for each transcript and user. */

import type { TranslationOverlay } from '@bridge/namespaces/transcript'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { insertRow, replacing } from '../rows'
import { type Db, selectRow } from '../statements'

const log = createLogger('local-translation-overlays-db')

/**
 * Inserts the first overlay for a transcript and user, and on a conflict over that pair overwrites
 * it.
 */
export function upsertLocalTranslationOverlay(
  db: Db,
  userId: UserId,
  serverTranscriptId: string,
  overlay: TranslationOverlay,
): void {
  if (!serverTranscriptId || !userId) {
    throw new Error('upsertLocalTranslationOverlay: serverTranscriptId and userId are required')
  }
  // Throws before anything is written, so an empty result cannot take the place of an earlier good
  // overlay.
  if (overlay.translatedSegments.length === 0) {
    throw new Error('upsertLocalTranslationOverlay: translatedSegments must be a non-empty array')
  }
  const now = Date.now()
  // These keys are used twice: as values of a new row and, through Object.keys, as the columns
  // replaced on a conflict. created_at stays out of them so that a second translation keeps the
  // time of the first.
  const content = {
    translated_segments: JSON.stringify(overlay.translatedSegments),
    translated_text: overlay.translatedText,
    original_text: overlay.originalText,
    translated_to: overlay.translatedTo,
    updated_at: now,
  }
  insertRow(
    db,
    'local_translation_overlays',
    { server_transcript_id: serverTranscriptId, user_id: userId, created_at: now, ...content },
    `(server_transcript_id, user_id) ${replacing(...Object.keys(content))}`,
  )
}

export function getLocalTranslationOverlay(
  db: Db,
  userId: UserId,
  serverTranscriptId: string,
): TranslationOverlay | null {
  const sql = `
    SELECT translated_segments AS translatedSegments, translated_text AS translatedText,
      original_text AS originalText, translated_to AS translatedTo
    FROM local_translation_overlays WHERE server_transcript_id = ? AND user_id = ?`
  type Row = Omit<TranslationOverlay, 'translatedSegments'> & { translatedSegments: string }
  const row = selectRow<Row>(db, sql, serverTranscriptId, userId)
  // A missing row and unreadable segments both end in null, so callers see one kind of absence.
  // Otherwise the parsed array takes the place of the JSON text in the row.
  const translatedSegments = row && parseSegments(serverTranscriptId, row.translatedSegments)
  return row && translatedSegments && { ...row, translatedSegments }
}

/**
 * Checks only that the outer value is an array; its elements are returned as they were stored.
 * Text such as `{}` parses but is still refused, with its own warning.
 */
function parseSegments(id: string, json: string): TranslationOverlay['translatedSegments'] | null {
  const warn = (problem: string) => log.warn(`${problem}; treating as missing overlay`)
  try {
    const segments: unknown = JSON.parse(json)
    if (Array.isArray(segments)) return segments
    warn(`translated_segments is not an array for ${id}`)
  } catch (error) {
    warn(`JSON parse failed for ${id}: ${errorMessage(error)}`)
  }
  return null
}
