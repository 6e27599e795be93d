import { type Migration, migrate } from '@cloud/store/migrate'
import { foldWords } from '@shared/text/fold'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { MIGRATIONS } from './migrations'

const schemaOf = (database: Database.Database) => database.prepare('SELECT sql FROM sqlite_schema ORDER BY name').all()

function migrated(migrations: Migration[]) {
  const database = new Database(':memory:')
  migrate(database, migrations)
  return database
}

test('migrations that are merged later run once and in order, whatever their numbers', () => {
  const later = [
    { area: 'a', name: '0002-first-note', sql: "INSERT INTO late_notes VALUES ('once')" },
    { area: 'b', name: '0001-notes', sql: 'CREATE TABLE late_notes (text TEXT)' },
  ]
  const database = migrated(MIGRATIONS)
  migrate(database, [...MIGRATIONS, ...later])
  migrate(database, [...MIGRATIONS, ...later])
  expect(database.prepare('SELECT text FROM late_notes').all()).toEqual([{ text: 'once' }])
})

test.each([
  { version: 20, names: /^00(10-accounts|20-preferences)$/ },
  { version: 70, names: /^00\d0-(accounts|preferences|recordings|collections|prompts|notices|feedback)$/ },
])('a store that only knows its version $version keeps its rows and catches up', ({ version, names }) => {
  const database = migrated(MIGRATIONS.filter(({ name }) => names.test(name)))
  database.exec(`DROP TABLE migrations; PRAGMA user_version = ${version}; INSERT INTO service_values VALUES ('a', 'b')`)
  migrate(database, MIGRATIONS)
  expect(schemaOf(database)).toEqual(schemaOf(migrated(MIGRATIONS)))
  expect(database.prepare('SELECT value FROM service_values').all()).toEqual([{ value: 'b' }])
})

test('earlier answers stay, and are deleted with a recording that they quote', () => {
  const database = migrated(MIGRATIONS.filter(({ name }) => name < '0640'))
  database.pragma('foreign_keys = OFF')
  database.exec(`
    INSERT INTO transcripts
      (id, session_id, media_id, status, processing_mode, sync_scope, speakers_json, attendees_json, topics_json)
    VALUES ('here', 's', 'm', 'completed', 'cloud', 'text', '[]', '[]', '[]')`)
  const insert = database.prepare("INSERT INTO chat_messages VALUES (?, 'chat', 'assistant', '', ?, '')")
  const quoting = (...ids: string[]) => JSON.stringify(ids.map((transcriptId) => ({ transcriptId })))
  insert.run('quotes it', quoting('here', 'here'))
  insert.run('quotes both', quoting('here', 'gone'))
  insert.run('quotes one that is gone', quoting('gone'))
  insert.run('quotes none', '[]')
  insert.run('damaged', '[{"transcriptId":"gone"')
  migrate(database, MIGRATIONS)
  const answers = database.prepare('SELECT id FROM chat_messages ORDER BY rowid').pluck()
  expect(answers.all()).toEqual(['quotes it', 'quotes both', 'quotes one that is gone', 'quotes none', 'damaged'])
  database.exec('DELETE FROM transcripts')
  expect(answers.all()).toEqual(['quotes one that is gone', 'quotes none', 'damaged'])
})

test('whoever was renamed before can take their voice back with the link they have', () => {
  const database = migrated(MIGRATIONS.filter(({ name }) => name < '0660'))
  database.pragma('foreign_keys = OFF')
  const sample = database.prepare(`
    INSERT INTO voice_samples
      (id, user_id, person_key, name, method, model, vector, seconds, consent_json, created_at, withdraw_token_hash)
    VALUES (?, ?, ?, ?, 'link', '', x'', 12, '{}', '', ?)`)
  sample.run('renamed', 'mara', 'josé berg', 'José-Luis', null)
  sample.run('same', 'mara', 'bo', 'Bo', null)
  sample.run('of another user', 'jonas', 'cyrus', 'Cy', null)
  // Two people who were both called Dan, one after the other.
  sample.run('first', 'mara', 'dan berg', 'Dan', 'dan 1')
  sample.run('second', 'mara', 'dan lee', 'Dan', null)
  const link = database.prepare("INSERT INTO voice_withdraw_links VALUES (?, 'mara', ?, 'en')")
  for (const name of ['José-Luis', 'Bo', 'Cy']) link.run(name, foldWords(name))
  for (const token of ['dan 1', 'dan 2']) link.run(token, 'dan')
  migrate(database, MIGRATIONS)
  const links = database.prepare('SELECT token_hash, person_key FROM voice_withdraw_links').raw().all()
  expect(Object.fromEntries(links as [string, string][])).toEqual({
    'José-Luis': 'josé berg',
    Bo: 'bo',
    Cy: 'cy',
    'dan 1': 'dan berg',
    'dan 2': 'dan',
  })
})

test('names that were typed for lines before are listed with their recordings', () => {
  const database = migrated(MIGRATIONS.filter(({ name }) => name < '0740'))
  database.pragma('foreign_keys = OFF')
  const line = { start: 0, end: 900, text: 'Yes.', speaker: 'A' }
  const typed = { ...line, speakerOverride: ' Bob ' }
  const segments = {
    typed: JSON.stringify([
      typed,
      line,
      typed,
      { ...typed, speakerOverrideLabel: 'B' },
      { ...line, speakerOverride: '' },
    ]),
    plain: JSON.stringify([line]),
    damaged: '[{"speakerOverride":"Bob"',
  }
  for (const [id, stored] of Object.entries(segments)) {
    database.exec(`
      INSERT INTO transcripts
        (id, session_id, media_id, status, processing_mode, sync_scope, speakers_json, attendees_json, topics_json)
      VALUES ('${id}', '${id}', '${id}', 'completed', 'cloud', 'text', '[]', '[]', '[]')`)
    const insert = database.prepare(
      "INSERT INTO transcript_contents (transcript_id, segments_json, action_items_json) VALUES (?, ?, '[]')",
    )
    insert.run(id, stored)
  }
  migrate(database, MIGRATIONS)
  const names = database.prepare('SELECT id, typed_names_json FROM transcripts').raw().all() as [string, string][]
  expect(Object.fromEntries(names)).toEqual({ typed: '["Bob"]', plain: '[]', damaged: '[]' })
})
