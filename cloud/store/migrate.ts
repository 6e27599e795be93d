import { NEWER_DATA } from '@shared/cloud/local-service'
import { AppError } from '@shared/errors'
import { foldWords } from '@shared/text/fold'
import type { Database } from 'better-sqlite3'

export interface Migration {
  area: string
  /** Such as `0010-accounts`. Pending migrations run in the order of their names, whatever their area. */
  name: string
  sql: string
}

/** Early stores kept only a number, in `user_version`: 10 after the first of these, 20 after the second, and so on. */
const NUMBERED_MIGRATIONS = [
  'account/0010-accounts',
  'preferences/0020-preferences',
  'sessions/0030-recordings',
  'collections/0040-collections',
  'prompts/0050-prompts',
  'announcements/0060-notices',
  'feedback/0070-feedback',
]

const idOf = ({ area, name }: Migration) => `${area}/${name}`

/** Runs every migration that the database has not recorded, in one transaction. Throws for a newer service's data. */
export function migrate(database: Database, migrations: Migration[]): void {
  database.function('fold_words', { deterministic: true }, (text) => foldWords(String(text)))
  database.transaction(() => {
    const applied = readApplied(database)
    const unknown = applied.find((id) => !migrations.some((migration) => idOf(migration) === id))
    if (unknown) {
      const message = `The data was written by a newer service (this one lacks the migration ${unknown})`
      throw new AppError(NEWER_DATA, message)
    }

    const pending = migrations.filter((migration) => !applied.includes(idOf(migration)))
    for (const migration of pending.sort((a, b) => compare(a.name, b.name) || compare(a.area, b.area))) {
      database.exec(migration.sql)
      record(database, idOf(migration))
    }
  })()
}

/** The migrations that a damaged database has recorded; all when it can't be read. */
export function appliedOf(damaged: Database, migrations: Migration[]): Migration[] {
  try {
    const applied = damaged.prepare<[], string>('SELECT id FROM migrations').pluck().all()
    return migrations.filter((migration) => applied.includes(idOf(migration)))
  } catch {
    return migrations
  }
}

function readApplied(database: Database): string[] {
  if (!database.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'migrations'").get()) {
    database.exec('CREATE TABLE migrations (id TEXT PRIMARY KEY) STRICT')
    const version = database.pragma('user_version', { simple: true }) as number
    for (const id of NUMBERED_MIGRATIONS.slice(0, version / 10)) record(database, id)
  }
  return database.prepare<[], string>('SELECT id FROM migrations').pluck().all()
}

function record(database: Database, id: string): void {
  database.prepare('INSERT INTO migrations (id) VALUES (?)').run(id)
}

const compare = (a: string, b: string) => Number(a > b) - Number(a < b)
