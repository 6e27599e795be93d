import { randomUUID } from 'node:crypto'
import { getWholeSegments } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import { storedListOf } from '@cloud/store/stored-json'
import type { TranscriptTrim } from '@shared/cloud/transcripts'
import {
  isTranslationOf,
  type ShownText,
  type TranslatedTurn,
  type TranslationStatus,
  type TurnTranslationReply,
} from '@shared/cloud/translations'
import { SECOND } from '@shared/time/durations'
import { overlapOf } from '@shared/time/spans'
import * as z from 'zod'

export const storedTurn = z.object({
  start: z.number(),
  end: z.number(),
  speaker: z.string().nullable(),
  /** What was said. */
  source: z.string(),
  text: z.string().nullable(),
})

export type StoredTurn = z.infer<typeof storedTurn>

export interface StoredTranslation {
  id: string
  /** The recording's owner. */
  userId: string
  transcriptId: string
  language: string
  sourceLanguage: string | null
  status: TranslationStatus
  /** Null for a translation that came as one text. */
  turns: StoredTurn[] | null
  text: string | null
  updatedAt: string
}

type Row = Omit<StoredTranslation, 'turns'> & { turns: string | null }

const parseTurns = storedListOf(storedTurn)

const SELECT = `
  SELECT translation.id, transcript_id AS transcriptId, translation.language, transcripts.language AS sourceLanguage,
         (SELECT user_id FROM work_sessions WHERE id = session_id) AS userId,
         translation.status, turns_json AS turns, whole_text AS text, updated_at AS updatedAt
  FROM turn_translations AS translation JOIN transcripts ON transcripts.id = transcript_id`

/**
 * Those of the text that is shown. One of a text that was replaced stays stored, as that may come back, until there is a
 * new one in its language. One that came without lines counts for any text.
 */
export function listTranslations(store: Store, transcript: ShownText & { id: string }): StoredTranslation[] {
  const sql = `${SELECT} WHERE transcript_id = ? ORDER BY created_at, translation.id`
  const stored = store.all<Row>(sql, transcript.id).map(read)
  return stored.filter(({ turns }) => !turns || isTranslationOf(transcript, turns))
}

/** Also one of a text that was replaced. */
export function findTranslation(store: Store, transcriptId: string, language: string): StoredTranslation | undefined {
  const row = store.get<Row>(`${SELECT} WHERE transcript_id = ? AND translation.language = ?`, transcriptId, language)
  return row && read(row)
}

export function findOldestOpenTranslation(store: Store): StoredTranslation | undefined {
  const row = store.get<Row>(
    `${SELECT} WHERE translation.status IN ('queued', 'running') ORDER BY updated_at, translation.id LIMIT 1`,
  )
  return row && read(row)
}

/** Takes the place of the one in that language, whose running job then has nothing left to write to. */
export function saveTranslation(
  store: Store,
  { turns, ...translation }: Pick<StoredTranslation, 'transcriptId' | 'language' | 'status' | 'turns' | 'text'>,
): void {
  store.run(
    `INSERT INTO turn_translations (id, transcript_id, language, status, turns_json, whole_text, created_at, updated_at)
     VALUES (:id, :transcriptId, :language, :status, :turns, :text, now(), now())
     ON CONFLICT (transcript_id, language)
     DO UPDATE SET id = :id, status = :status, turns_json = :turns, whole_text = :text, updated_at = now()`,
    { ...translation, id: randomUUID(), turns: turns && JSON.stringify(turns) },
  )
}

/** What there is to translate. */
export function turnsOf(store: Store, transcriptId: string): StoredTurn[] {
  return getWholeSegments(store, transcriptId).flatMap(({ text, start, end, speaker = null }) =>
    text.trim() ? { start: start / SECOND, end: end / SECOND, speaker, source: text, text: null } : [],
  )
}

/** False when it was removed meanwhile. */
export function updateTurns(store: Store, id: string, status: TranslationStatus, turns: StoredTurn[]): boolean {
  const sql = 'UPDATE turn_translations SET status = ?, turns_json = ?, updated_at = now() WHERE id = ?'
  return store.run(sql, status, JSON.stringify(turns), id) > 0
}

export function deleteTranslation(store: Store, transcriptId: string, language: string): boolean {
  const sql = 'DELETE FROM turn_translations WHERE transcript_id = ? AND language = ?'
  return store.run(sql, transcriptId, language) > 0
}

/** Without the turns that a trim leaves out. */
export function replyOf(
  { id, language, status, updatedAt, turns, text }: StoredTranslation,
  trim: TranscriptTrim | null | undefined,
): Required<TurnTranslationReply['translation']> {
  const isKept = (turn: TranslatedTurn) => !trim || overlapOf(turn, { start: trim.startSec, end: trim.endSec }) > 0
  const kept = turns?.filter(isKept)
  const shown = kept ? withoutGaps(kept).map(({ source: _, ...turn }) => turn) : null
  return {
    id,
    language,
    status,
    updatedAt,
    doneTurns: kept?.filter(({ text }) => text !== null).length ?? 0,
    totalTurns: kept?.length ?? 0,
    turns: shown,
    text: shown ? shown.flatMap(({ text }) => text ?? []).join('\n\n') : (text ?? ''),
  }
}

/**
 * The reader shows the lines up to the first without text. One that the model left out has the words as they were said
 * there, and is still open for another try.
 */
function withoutGaps(turns: StoredTurn[]): StoredTurn[] {
  const last = turns.findLastIndex(({ text }) => text !== null)
  return turns.map((turn, index) => (index < last ? { ...turn, text: turn.text ?? turn.source } : turn))
}

function read({ turns, ...row }: Row): StoredTranslation {
  return { ...row, turns: turns === null ? null : parseTurns(turns) }
}
