/** Translations made on this computer, one for each user, recording and language. */

import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { createLogger } from '@node/log'
import type { UserId } from '@shared/ids'
import { parseJson } from '@shared/json'
import { insertRow, pickColumns, replacing } from '../rows'
import { type Db, execute, selectAll, transaction } from '../statements'

const log = createLogger('local-translations-db')

/**
 * Needs a text or at least one segment, or nothing is written. `now` serves as both creation and
 * update time and defaults to the current time.
 */
interface NewTranslation {
  /** A staging id or a cloud transcript's id. */
  recordingId: string
  language: string
  translatedText?: string | null
  translatedSegments?: unknown[] | null
  model?: string | null
  now?: number
}

/**
 * The columns as stored, with the segments still JSON text. The user and recording ids are absent,
 * so whoever puts rows back has to supply them.
 */
export interface TranslationRow {
  language: string
  translated_text: string
  translated_segments: string | null
  model: string | null
  created_at: number
  updated_at: number
}

/**
 * Used for reading raw rows and for putting them back. A column that is missing here would be lost
 * when a saved set is restored.
 */
const COLUMNS = ['language', 'translated_text', 'translated_segments', 'model', 'created_at', 'updated_at'] as const

/** Lower case with hyphens, as in `pt-br`; null for what is no language code. */
export function normalizeLocalTranslationLanguage(language: unknown): string | null {
  // ` PT_br ` becomes `pt-br`. Anything but a string becomes empty text, which fails the pattern,
  // and so does `english`, whose first part is longer than three letters.
  const code = typeof language === 'string' ? language.trim().toLowerCase().replaceAll('_', '-') : ''
  return /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/.test(code) ? code : null
}

/** Returns whether it wrote. */
export function upsertLocalTranslation(db: Db, userId: UserId, translation: NewTranslation): boolean {
  // created_at is not among the replaced columns, so a new translation keeps its language's place
  // in the lists.
  return write(db, userId, translation, replacing('translated_text', 'translated_segments', 'model', 'updated_at'))
}

/** Keeps a translation from before there was one per language, unless that language already has its own. */
export function keepLegacyTranslation(db: Db, userId: UserId, translation: NewTranslation): boolean {
  // The model is set after the spread, so `legacy` wins over any model that was passed in.
  return write(db, userId, { ...translation, model: 'legacy' }, 'DO NOTHING')
}

export function listLocalTranslationRawRows(db: Db, userId: UserId, recordingId: string): TranslationRow[] {
  const sql = `
    SELECT ${COLUMNS.join(', ')} FROM local_translations WHERE user_id = ? AND recording_id = ? ORDER BY created_at`
  return selectAll(db, sql, userId, recordingId)
}

/** Puts a saved set of translations back whole. */
export function replaceLocalTranslationRows(db: Db, userId: UserId, recordingId: string, rows: TranslationRow[]): void {
  // Deletion and inserts share a transaction, so a failing insert does not cost the recording its
  // earlier translations. An empty list of rows leaves the recording with none.
  transaction(db, () => {
    execute(db, 'DELETE FROM local_translations WHERE user_id = ? AND recording_id = ?', userId, recordingId)
    for (const row of rows) {
      insertRow(db, 'local_translations', { ...pickColumns(row, COLUMNS), user_id: userId, recording_id: recordingId })
    }
  })
}

/** Over all ids of one recording: each language's latest text, in the order in which they were first made. */
export function listLocalTranslations(db: Db, userId: UserId, recordingIds: string[]): LocalTranslation[] {
  // The ids are bound as one JSON array, so the statement is the same for any number of them, and
  // an empty list finds nothing.
  const sql = `
    SELECT * FROM local_translations
    WHERE user_id = ? AND recording_id IN (SELECT value FROM json_each(?)) ORDER BY created_at`
  // A Map keeps a key's first position when its value is replaced, so the order by created_at
  // survives later updates.
  const byLanguage = new Map<string, LocalTranslation>()
  for (const row of selectAll<TranslationRow & { recording_id: string }>(
    db,
    sql,
    userId,
    JSON.stringify(recordingIds),
  )) {
    const translation = toTranslation(row.recording_id, row)
    // Skipped before the comparison, so that a row with nothing to show can neither hide a usable
    // one nor lend it a creation time.
    if (!translation.translatedText && !translation.translatedSegments) continue
    const earlier = byLanguage.get(row.language)
    // Say German was made at 10 and updated at 50 under one id. A second German row made at 20 and
    // updated at 40 is passed over; updated at 60, it wins but is listed with createdAt 10. On a
    // tie the row made first stays.
    if (earlier && earlier.updatedAt >= translation.updatedAt) continue
    byLanguage.set(row.language, { ...translation, createdAt: earlier?.createdAt ?? translation.createdAt })
  }
  return [...byLanguage.values()]
}

/**
 * The shared path of both writers, which differ only in what happens when the language already has
 * a row. Input that cannot be stored gives false instead of an error.
 */
function write(db: Db, userId: UserId, translation: NewTranslation, onConflict: string): boolean {
  const { recordingId, translatedText, translatedSegments, model, now = Date.now() } = translation
  const language = normalizeLocalTranslationLanguage(translation.language)
  if (!userId || !recordingId || !language || !(translatedText || translatedSegments?.length)) return false
  // Missing text is stored as an empty string, while missing or empty segments become null.
  const row = {
    user_id: userId,
    recording_id: recordingId,
    language,
    translated_text: translatedText ?? '',
    translated_segments: translatedSegments?.length ? JSON.stringify(translatedSegments) : null,
    model,
    created_at: now,
    updated_at: now,
  }
  return insertRow(db, 'local_translations', row, `(user_id, recording_id, language) ${onConflict}`)
}

function toTranslation(recordingId: string, row: TranslationRow): LocalTranslation {
  const segments = parseJson(row.translated_segments)
  // Null segments are normal and pass quietly; only stored text that cannot be parsed is logged.
  // Valid JSON that is no array, or an empty one, becomes null below without a warning.
  if (row.translated_segments && segments === undefined) {
    log.warn(`segments unreadable for ${recordingId}/${row.language}; showing the text`)
  }
  return {
    recordingId,
    language: row.language,
    translatedText: row.translated_text,
    translatedSegments: Array.isArray(segments) && segments.length > 0 ? segments : null,
    model: row.model,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}
