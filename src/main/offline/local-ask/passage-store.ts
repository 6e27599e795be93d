/**
 * What is said in the recordings that this computer has the words of, cut into passages, with a full-text index. It has
 * a file of its own, which one worker process reads and writes: thousands of hours make more than a gigabyte, of which
 * nothing would be lost.
 */
import { rmSync } from 'node:fs'
import type { SearchedRecordings } from '@bridge/namespaces/offline/ask-all'
import {
  type Db,
  execute,
  selectAll,
  selectRow,
  selectValue,
  selectValues,
  transaction,
} from '@main/database/statements'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import type { AskPassage } from '@shared/ask/choose'
import type { Passage } from '@shared/ask/passages'
import { wordsOf } from '@shared/ask/terms'
import type { StagingId, UserId } from '@shared/ids'
import { foldForSearch } from '@shared/text/search'
import { spaceOut } from '@shared/text/unspaced'
import type { Seconds } from '@shared/time/durations'
import Sqlite from 'better-sqlite3'

export interface Source {
  /** `local:` and the staging id, or the id in the account. */
  recordingId: string
  /** Of a recording whose files are here. */
  stagingId: StagingId | null
  origin: 'local' | 'cloud-cache'
  title: string | null
  /** Who spoke, or was invited. */
  people: string[]
  recordedAt: number | null
  durationSeconds: Seconds | null
  /** Changes whenever its passages must be made anew. */
  signature: string
}

type FoundSource = Omit<Source, 'signature' | 'people'>

export interface FoundPassage extends AskPassage {
  /** Passages that follow one another in a recording have numbers that do. */
  id: number
  sourceId: number
}

/** A file with another schema is made anew, and so is a damaged one. */
const SCHEMA_VERSION = 3
/** A passage's number is that of its recording, shifted by so many bits, and its place: the index alone then tells the recording. */
const PLACE_BITS = 16
const MAX_PASSAGES = 2 ** PLACE_BITS

/**
 * Text without spaces between its words is indexed character by character, as `indexed_body` has it. Marks are part of a
 * word: in Hindi most vowels are, and without them each word would fall apart.
 */
const SCHEMA = `
  CREATE TABLE sources (
    id INTEGER PRIMARY KEY,
    user_id TEXT NOT NULL,
    recording_id TEXT NOT NULL,
    staging_id TEXT,
    origin TEXT NOT NULL,
    title TEXT,
    folded_title TEXT NOT NULL,
    names TEXT NOT NULL,
    recorded_at INTEGER,
    duration_seconds REAL,
    signature TEXT NOT NULL,
    is_unreadable INTEGER NOT NULL,
    UNIQUE (user_id, recording_id)
  );
  CREATE TABLE passages (
    id INTEGER PRIMARY KEY,
    kind TEXT NOT NULL,
    start_ms INTEGER,
    title TEXT NOT NULL,
    body TEXT NOT NULL,
    lines_json TEXT NOT NULL,
    indexed_body TEXT
  );
  CREATE VIRTUAL TABLE words USING fts5 (
    title, body, content = 'passages', content_rowid = 'id',
    tokenize = "unicode61 remove_diacritics 2 categories 'L* N* Co M*'"
  );
  -- Otherwise the words of a deleted recording stay in the index until some later merge.
  INSERT INTO words (words, rank) VALUES ('secure-delete', 1);
  CREATE TRIGGER passage_inserted AFTER INSERT ON passages BEGIN
    INSERT INTO words (rowid, title, body) VALUES (new.id, new.title, coalesce(new.indexed_body, new.body));
  END;
  CREATE TRIGGER passage_deleted AFTER DELETE ON passages BEGIN
    INSERT INTO words (words, rowid, title, body)
    VALUES ('delete', old.id, old.title, coalesce(old.indexed_body, old.body));
  END;
  PRAGMA user_version = ${SCHEMA_VERSION};`

/** The words that the index has, with the number of passages that have each. */
const VOCABULARY = 'CREATE VIRTUAL TABLE temp.vocabulary USING fts5vocab(main, words, row)'

const FOUND_SOURCE = `recording_id AS recordingId, staging_id AS stagingId, origin, title, recorded_at AS recordedAt,
  duration_seconds AS durationSeconds`

export function openPassageStore(path: string): Db {
  newestFirst = null
  const db = new Sqlite(path)
  try {
    if (prepare(db)) return db
  } catch (error) {
    if (!isCorruptDatabaseError(error)) throw error
  }
  db.close()
  deletePassageStore(path)
  return openPassageStore(path)
}

/** Returns false for a file with another schema. */
function prepare(db: Db): boolean {
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = NORMAL')
  db.pragma('secure_delete = ON')
  const version = db.pragma('user_version', { simple: true })
  if (version === 0) transaction(db, () => db.exec(SCHEMA))
  else if (version !== SCHEMA_VERSION) return false
  db.exec(VOCABULARY)
  return true
}

export function deletePassageStore(path: string): void {
  for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true })
}

/** By recording id. */
export function listSignatures(db: Db, userId: UserId): Map<string, string> {
  const sql = 'SELECT recording_id AS id, signature FROM sources WHERE user_id = ?'
  return new Map(selectAll<{ id: string; signature: string }>(db, sql, userId).map((row) => [row.id, row.signature]))
}

/** In place of what was stored of the recording. Null for one that can't be read: it still has its title. */
export function storeSource(db: Db, userId: UserId, source: Source, passages: readonly Passage[] | null): void {
  const insertSource = `
    INSERT INTO sources (user_id, recording_id, staging_id, origin, title, folded_title, names, recorded_at,
      duration_seconds, signature, is_unreadable)
    VALUES (@userId, @recordingId, @stagingId, @origin, @title, @foldedTitle, @names, @recordedAt,
      @durationSeconds, @signature, @isUnreadable)
    RETURNING id`
  const insertPassage = `
    INSERT INTO passages (id, kind, start_ms, title, body, lines_json, indexed_body) VALUES (?, ?, ?, ?, ?, ?, ?)`
  newestFirst = null
  transaction(db, () => {
    deleteSource(db, userId, source.recordingId)
    const foldedTitle = foldForSearch(source.title ?? '')
    const { people, ...facts } = source
    const names = ` ${wordsOf([source.title ?? '', ...people].join(' ')).join(' ')} `
    const values = { userId, ...facts, foldedTitle, names, isUnreadable: Number(passages === null) }
    const firstId = (selectValue<number>(db, insertSource, values) ?? 0) * MAX_PASSAGES
    const title = spaceOut(source.title ?? '')
    for (const [place, { kind, startMs, text, lines }] of (passages ?? []).slice(0, MAX_PASSAGES).entries()) {
      const indexed = spaceOut(text)
      const indexedBody = indexed === text ? null : indexed
      execute(db, insertPassage, firstId + place, kind, startMs, title, text, JSON.stringify(lines), indexedBody)
    }
  })
}

export function deleteSource(db: Db, userId: UserId, recordingId: string): void {
  newestFirst = null
  transaction(db, () => {
    const sql = 'DELETE FROM sources WHERE user_id = ? AND recording_id = ? RETURNING id'
    const id = selectValue<number>(db, sql, userId, recordingId)
    if (id !== null) execute(db, 'DELETE FROM passages WHERE id BETWEEN ? AND ?', ...passagesOf(id))
  })
}

/** What other accounts had loaded from the cloud. The loaded text itself goes when somebody else signs in. */
export function deleteForeignCloudSources(db: Db, userId: UserId): void {
  const sql = `
    SELECT user_id AS userId, recording_id AS recordingId FROM sources WHERE user_id <> ? AND origin = 'cloud-cache'`
  for (const source of selectAll<{ userId: UserId; recordingId: string }>(db, sql, userId)) {
    deleteSource(db, source.userId, source.recordingId)
  }
}

export function countSources(db: Db, userId: UserId): SearchedRecordings {
  const sql = `
    SELECT count(*) FILTER (WHERE origin = 'local' AND NOT is_unreadable) AS local,
      count(*) FILTER (WHERE origin = 'cloud-cache' AND NOT is_unreadable) AS cloudCached,
      count(*) FILTER (WHERE is_unreadable) AS unreadable
    FROM sources WHERE user_id = ?`
  return selectRow<SearchedRecordings>(db, sql, userId) ?? { local: 0, cloudCached: 0, unreadable: 0 }
}

/** Of each recording with a word in its text or title, the first passage that has it, by the recording's number. */
export function findSaid(db: Db, match: string): Map<number, number> {
  const first = new Map<number, number>()
  const passageIds = selectValues<number>(db, 'SELECT rowid FROM words WHERE words MATCH ?', match)
  let last = -1
  for (const passageId of passageIds) {
    const sourceId = Math.floor(passageId / MAX_PASSAGES)
    if (sourceId !== last) first.set(sourceId, passageId)
    last = sourceId
  }
  return first
}

/** For a recording that also has the word in its title, which stands beside each of its passages. */
export function findFirstSaid(db: Db, sourceId: number, match: string): number | null {
  const sql = 'SELECT rowid FROM words WHERE words MATCH ? AND rowid BETWEEN ? AND ? ORDER BY rowid LIMIT 1'
  return selectValue(db, sql, `body : (${match})`, ...passagesOf(sourceId))
}

/** The numbers of the recordings with such a title. The text must be folded. */
export function findTitled(db: Db, userId: UserId, text: string): Set<number> {
  return new Set(
    // Titles that an earlier version has folded still have the Turkish "ı".
    selectValues<number>(
      db,
      "SELECT id FROM sources WHERE user_id = ? AND instr(replace(folded_title, 'ı', 'i'), ?)",
      userId,
      text,
    ),
  )
}

/** The numbers of the recordings with files here, newest first. Only this process changes them, so they are kept. */
export function listNewestFirst(db: Db, userId: UserId): readonly number[] {
  const sql = 'SELECT id FROM sources WHERE user_id = ? AND staging_id IS NOT NULL ORDER BY recorded_at DESC'
  if (newestFirst?.userId !== userId) newestFirst = { userId, ids: selectValues(db, sql, userId) }
  return newestFirst.ids
}

let newestFirst: { userId: UserId; ids: number[] } | null = null

export function getSource(db: Db, id: number): FoundSource | null {
  return selectRow(db, `SELECT ${FOUND_SOURCE} FROM sources WHERE id = ?`, id)
}

export function getPassage(db: Db, id: number): Pick<Passage, 'kind' | 'text' | 'lines'> | null {
  const sql = 'SELECT kind, body AS text, lines_json AS lines FROM passages WHERE id = ?'
  const row = selectRow<Pick<Passage, 'kind' | 'text'> & { lines: string }>(db, sql, id)
  return row && { ...row, lines: JSON.parse(row.lines) as Passage['lines'] }
}

/** The words of all recordings that begin so, with the number of passages that have each. */
export function listWordsFrom(db: Db, beginning: string): { word: string; passages: number }[] {
  const sql = 'SELECT term AS word, doc AS passages FROM vocabulary WHERE term >= ? AND term < ?'
  return selectAll(db, sql, beginning, `${beginning}\u{10ffff}`)
}

export function countPassages(db: Db): number {
  return selectValue<number>(db, 'SELECT count(*) FROM words_docsize') ?? 0
}

export function countMatches(db: Db, match: string): number {
  return selectValue<number>(db, 'SELECT count(*) FROM words WHERE words MATCH ?', match) ?? 0
}

/** The numbers of the recordings with one of the words in their title, or among their people. */
export function findNamed(db: Db, userId: UserId, words: readonly string[]): number[] {
  const sql = `
    SELECT id FROM sources
    WHERE user_id = ? AND EXISTS (SELECT 1 FROM json_each(?) WHERE instr(names, ' ' || value || ' '))`
  return selectValues(db, sql, userId, JSON.stringify(words))
}

/** The numbers of the recordings of that time, newest first. */
export function findRecorded(db: Db, userId: UserId, from: number, to: number): number[] {
  const sql =
    'SELECT id FROM sources WHERE user_id = ? AND recorded_at >= ? AND recorded_at < ? ORDER BY recorded_at DESC'
  return selectValues(db, sql, userId, from, to)
}

const FOUND_PASSAGE = `
  passages.id, sources.id AS sourceId, recording_id AS recordingId, origin, sources.title, recorded_at AS recordedAt, kind,
  start_ms AS startMs, body AS text`

/** The passages that match best, in any order. A word in the title counts twice, and preferred recordings come first. */
export function findPassages(
  db: Db,
  userId: UserId,
  match: string,
  { limit, preferred }: { limit: number; preferred: readonly number[] },
): FoundPassage[] {
  const sql = `
    SELECT ${FOUND_PASSAGE}
    FROM (
      SELECT rowid, bm25(words, 2.0, 1.0) AS score FROM words
      WHERE words MATCH ? AND rowid >> ${PLACE_BITS} IN (SELECT id FROM sources WHERE user_id = ?)
      ORDER BY score * iif(rowid >> ${PLACE_BITS} IN (SELECT value FROM json_each(?)), 3, 1) LIMIT ?
    ) found
      CROSS JOIN passages ON passages.id = found.rowid
      CROSS JOIN sources ON sources.id = found.rowid >> ${PLACE_BITS}`
  return selectAll(db, sql, match, userId, JSON.stringify(preferred), limit)
}

/** What was written about a recording, then how it begins. */
export function listFirstPassages(db: Db, sourceId: number, limit: number): FoundPassage[] {
  const sql = `
    SELECT ${FOUND_PASSAGE} FROM passages CROSS JOIN sources ON sources.id = passages.id >> ${PLACE_BITS}
    WHERE passages.id BETWEEN ? AND ? ORDER BY kind = 'transcript', passages.id LIMIT ?`
  return selectAll(db, sql, ...passagesOf(sourceId), limit)
}

function passagesOf(sourceId: number): [first: number, last: number] {
  return [sourceId * MAX_PASSAGES, (sourceId + 1) * MAX_PASSAGES - 1]
}
