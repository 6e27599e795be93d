/*
 * Runs the migration list against real SQLite databases, in memory or in a temporary folder, and
 * checks the schema, the version records and the data that result. Several tests stop at an older
 * version, insert rows in the shape that version knew, then run the rest of the list on the same
 * database and read the outcome. Others hand the runner small made-up migrations numbered from
 * 200, above the stored versions, to provoke its rollback and its orphan check.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { columnsOf } from '@node/sqlite/tables'
import { asStagingId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import { ADA, memoryDatabase } from '@test/fixtures/database'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import Sqlite from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { readSetting, writeSetting } from '../settings'
import { type Db, selectAll, selectValue, selectValues } from '../statements'
import { listIdsToBePrivate } from '../sync/cloud-sync-queue'
import { enqueueSyncRow } from '../sync/pending-sync'
import { markSynced } from '../sync/pending-sync-states'
import { readSyncState } from '../sync/sync-state'
import { MIGRATIONS } from './list'
import { runMigrations } from './runner'
import { repairSkippedVersions } from './versions/099-repair-skipped-versions'

/**
 * Leaves the database partway through the list, so a later `runMigrations(db)` starts after the
 * highest version stored here and applies the remainder.
 */
function databaseAt(version: number, path = ':memory:'): Db {
  const db = new Sqlite(path)
  onTestFinished(() => void db.close())
  runMigrations(
    db,
    MIGRATIONS.filter((migration) => migration.version <= version),
  )
  return db
}

const versionsOf = (db: Db) => selectValues<number>(db, 'SELECT version FROM schema_version ORDER BY version')

test('every file of a version is applied, once and in rising order', () => {
  // `parseInt` stops at the hyphen, so '099-repair-skipped-versions.ts' gives 99. The three-digit
  // padding makes the order of names the order of numbers.
  const inFiles = readdirSync(join(import.meta.dirname, 'versions')).map((name) => Number.parseInt(name, 10))
  const db = memoryDatabase()
  // A version applied twice would break the primary key of `schema_version`, so this extra run
  // must find nothing to do.
  runMigrations(db)
  expect(MIGRATIONS.map(({ version }) => version)).toEqual(inFiles)
  expect(versionsOf(db)).toEqual(inFiles)
})

test('every table has the rowids by which a salvage finds its way around damage', () => {
  // `wr` is 1 for a WITHOUT ROWID table, so an empty result means that no ordinary table was made
  // that way.
  const sql = "SELECT name FROM pragma_table_list WHERE type = 'table' AND wr"
  expect(selectValues(memoryDatabase(), sql)).toEqual([])
})

test("running all versions again changes neither the schema nor a person's settings", () => {
  const db = memoryDatabase()
  const schema = selectAll(db, 'SELECT * FROM sqlite_master')
  writeSetting(db, 'qwen3_idle_unload_min', '30')
  writeSetting(db, 'aec_enabled', 'false')
  // With no stored version the runner falls back to 0, so every migration counts as pending and
  // runs over its own effects.
  db.exec('DELETE FROM schema_version')
  runMigrations(db)
  expect(selectAll(db, 'SELECT * FROM sqlite_master')).toEqual(schema)
  // The two written values differ from what a seed would store, 'true' for `aec_enabled` in v19
  // for one. The untouched `aec_algorithm` shows that the seeded value is still there.
  expect(
    (['qwen3_idle_unload_min', 'aec_enabled', 'aec_algorithm'] as const).map((key) => readSetting(db, key)),
  ).toEqual(['30', 'false', 'nlms-dtd'])
})

test('a failing migration is rolled back alone, and later ones are not tried', () => {
  const db = memoryDatabase()
  // v201 adds column `b` successfully and only then fails on its SQL, so the rollback has
  // something to undo.
  const next = [
    { version: 200, name: 'good', sql: 'CREATE TABLE good (a)' },
    { version: 201, name: 'bad', addColumns: [{ table: 'good', column: 'b', definition: 'TEXT' }], sql: 'nonsense' },
    { version: 202, name: 'later', sql: 'CREATE TABLE later (a)' },
  ]
  expect(() => runMigrations(db, next)).toThrow('syntax error')
  expect(versionsOf(db).at(-1)).toBe(200)
  // `b` is gone because the added column and the SQL share one transaction, while the table from
  // v200 was committed before.
  expect(columnsOf(db, 'good')).toEqual(['a'])
  // Enforcement is off during the run, so it has to be restored even when an error ends it.
  expect(db.pragma('foreign_keys', { simple: true })).toBe(1)
})

test("rebuilding a parent table keeps its children's rows, and one that would orphan them is refused", () => {
  const db = memoryDatabase()
  db.exec(`
    CREATE TABLE parent (id PRIMARY KEY);
    CREATE TABLE child (parent_id REFERENCES parent (id) ON DELETE CASCADE);
    INSERT INTO parent VALUES (1);
    INSERT INTO child VALUES (1);
  `)
  // `keep` becomes the WHERE clause: 'true' copies every parent row, 'false' copies none and so
  // leaves the child without its parent.
  const rebuild = (version: number, keep: string) => ({
    version,
    name: 'rebuild',
    sql: `
      CREATE TABLE wider (id PRIMARY KEY);
      INSERT INTO wider SELECT id FROM parent WHERE ${keep};
      DROP TABLE parent;
      ALTER TABLE wider RENAME TO parent;`,
  })
  // v200 counts 0 orphans before and after. v201 goes from 0 to 1 and throws before its commit.
  expect(() => runMigrations(db, [rebuild(200, 'true'), rebuild(201, 'false')])).toThrow('v201 would leave rows')
  // The joined row proves two things: dropping the old parent in v200 did not cascade to the
  // child, and the emptied parent of v201 was rolled back.
  expect(selectValues(db, 'SELECT id FROM parent JOIN child ON parent_id = id')).toEqual([1])
})

test('orphans that a salvage left behind do not block later migrations', () => {
  const db = memoryDatabase()
  // With enforcement on, the insert of a message for the absent session 'lost' would be refused.
  db.pragma('foreign_keys = OFF')
  db.exec(
    "INSERT INTO local_chat_messages (id, session_id, role, content, created_at) VALUES ('m', 'lost', 'user', '', 1)",
  )
  // The count is 1 before and 1 after, which is not an increase, so the version is recorded.
  runMigrations(db, [{ version: 200, name: 'next' }])
  expect(versionsOf(db).at(-1)).toBe(200)
})

test('the legacy sweep backs up exactly the rows that it removes', () => {
  const folder = temporaryFolder()
  const db = databaseAt(59, join(folder, 'quorvel.db'))
  // Times are in milliseconds, so 1 is long past and 2e12 lies in 2033. The detail of 'old' is
  // itself recent, but it has to go with its list row, as the delete trigger of v8 does it.
  db.exec(`
    INSERT INTO cached_transcripts (id, data, cached_at) VALUES ('old', '{}', 1), ('new', '{}', 2e12);
    INSERT INTO cached_transcript_details VALUES ('old', '{}', 2e12), ('new', '{}', 2e12);
  `)
  runMigrations(db)
  const [file = ''] = readdirSync(join(folder, 'migration-backups'))
  // `toMatchObject` ignores extra properties but compares array lengths, so a backup that also
  // held 'new' would fail.
  expect(JSON.parse(readFileSync(join(folder, 'migration-backups', file), 'utf8'))).toMatchObject({
    cachedTranscripts: [{ id: 'old' }],
    cachedTranscriptDetails: [{ id: 'old' }],
  })
  // UNION ALL keeps duplicates, so 'new' appears once for each table. A plain UNION would merge
  // them and hide a loss.
  expect(
    selectValues(db, 'SELECT id FROM cached_transcripts UNION ALL SELECT id FROM cached_transcript_details'),
  ).toEqual(['new', 'new'])
})

test('rows written at older versions are carried forward', () => {
  const db = databaseAt(70)
  db.exec(`
    INSERT INTO offline_pending_sync (id, user_id, state, staging_json_path, duration_seconds, stt_model_id,
      client_staging_id, created_at, updated_at, cloud_sync_opted_out)
    VALUES ('a', 'u', 'pending', '', 1, '', 'private', 1, 1, 1), ('b', 'u', 'pending', '', 1, '', 'shared', 1, 1, 0);
    INSERT INTO local_translation_overlays VALUES ('t', '[]', 'Olá', NULL, 'pt_BR', 'u', 1, 2);
  `)
  writeSetting(db, 'aec_algorithm', 'speex-mdf')
  runMigrations(db)
  // Row 'a' had opted out (1) and becomes 'local'; row 'b' had not (0) and becomes 'text'.
  expect(selectValues(db, 'SELECT sync_scope FROM offline_pending_sync ORDER BY id')).toEqual(['local', 'text'])
  // The language code changes from 'pt_BR' to 'pt-br' on the way into the new table, while the
  // text is kept.
  expect(selectValue(db, "SELECT language || ' ' || translated_text FROM local_translations")).toBe('pt-br Olá')
  // Seeding alone would have left 'speex-mdf' in place, so a version after 70 has to overwrite it.
  expect(readSetting(db, 'aec_algorithm')).toBe('nlms-dtd')
})

test.each([
  { manual: '', auto: 'true' },
  { manual: 'false', auto: 'false' },
] as const)('memory mapping with the manual choice "$manual" ends as automatic: $auto', ({ manual, auto }) => {
  const db = databaseAt(77)
  // Both cases start with automatic off, so an ending of 'true' has to come from a migration after
  // v77.
  writeSetting(db, 'qwen3_use_mmap_auto', 'false')
  writeSetting(db, 'qwen3_use_mmap_manual', manual)
  runMigrations(db)
  expect(readSetting(db, 'qwen3_use_mmap_auto')).toBe(auto)
})

test('the repair gives a database the versions it skipped, and refuses one that does not exist', () => {
  const db = databaseAt(90)
  // The stored maximum is now 98, so the runner passes over everything from 91 to 98 and resumes
  // at 99, where the repair runs.
  db.exec("INSERT INTO schema_version VALUES (98, 'another', 1)")
  runMigrations(db)
  expect(columnsOf(db, 'meeting_notes')).toContain('line_times_json')
  expect(columnsOf(db, 'local_collection_members')).toContain('project_id')
  expect(() => repairSkippedVersions([12], MIGRATIONS)).toThrow('v99 repair: no migration v12')
})

test('what was made private before chats had a level is private after the update', () => {
  const db = databaseAt(121)
  const flip = '{"resourceType": "chat_session", "resourceId": "diary", "toScope": "private"}'
  // Only 'diary' has a flip still pending; 'work' has none, and the completed entry names no chat.
  db.exec(`
    INSERT INTO cached_ai_chat_sessions (id, user_id, created_at, updated_at) VALUES ('diary', 'a', 1, 1), ('work', 'a', 1, 1);
    INSERT INTO cloud_sync_queue (id, user_id, type, state, payload_json, created_at, updated_at) VALUES
      ('flip', 'a', 'scope_flip', 'pending', '${flip}', 1, 1), ('sent', 'a', 'scope_flip', 'complete', '{}', 1, 1);
    INSERT INTO sync_state (key, value, updated_at) VALUES ('ai_chat_last_sync_at', '5', 1);
  `)
  // Queues a row at the given level through the app's own functions, and marks it synced only when
  // it has a cloud id.
  const add = (id: string, level: SyncLevel, cloudId: string | null) => {
    const made = {
      duration_seconds: 1,
      language: 'en',
      stt_model_id: 'm',
      staging_json_path: '',
      staging_audio_path: null,
    }
    enqueueSyncRow(db, { ...made, id, user_id: ADA, client_staging_id: asStagingId(id), sync_scope: level })
    if (cloudId) markSynced(db, id, cloudId, null)
  }
  add('arrived', 'local', 't1')
  add('text', 'text', 't2')
  add('here', 'local', null)
  runMigrations(db)
  // In order of id, 'diary' takes the level 'local' from its pending flip and 'work' stays null.
  expect(selectValues(db, 'SELECT sync_scope FROM cached_ai_chat_sessions ORDER BY id')).toEqual(['local', null])
  expect(readSyncState(db, 'ai_chat_last_sync_at')).toBeNull()
  // Only 'arrived' is both local and known to the cloud. 'text' may stay there, and 'here' never
  // got a cloud id.
  expect(listIdsToBePrivate(db, ADA)).toEqual(['t1'])
})
