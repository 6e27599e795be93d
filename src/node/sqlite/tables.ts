import type { Database } from 'better-sqlite3'

/** Must be called outside a transaction: inside one, SQLite ignores the switch. */
export function withoutForeignKeys<Result>(db: Database, work: () => Result): Result {
  db.pragma('foreign_keys = OFF')
  try {
    return work()
  } finally {
    db.pragma('foreign_keys = ON')
  }
}

export function columnsOf(db: Database, table: string): string[] {
  return (db.pragma(`table_info(${quoteName(table)})`) as { name: string }[]).map((column) => column.name)
}

/** The ordinary tables and the ones that hold a search index, without SQLite's own. */
export function storedTablesOf(db: Database): { name: string; type: 'table' | 'shadow' }[] {
  const all = db.pragma('main.table_list') as { name: string; type: string }[]
  return all.flatMap(({ name, type }) =>
    (type === 'table' || type === 'shadow') && !name.startsWith('sqlite_') ? { name, type } : [],
  )
}

export function quoteName(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}
