import type { Db } from '../statements'

interface AddedColumn {
  table: string
  column: string
  /** Type and constraints, as they follow ADD COLUMN. */
  definition: string
}

/** One step of the schema. It must be harmless on a database that already holds its effects. */
export interface Migration {
  version: number
  name: string
  /** Added before `sql` runs, so that it can index and fill them. A column that exists is skipped. */
  addColumns?: AddedColumn[]
  sql?: string
  /** Work outside the database, done just before the migration's transaction. */
  before?: (db: Db) => void
}

export const NOW_MS = "CAST(unixepoch('subsec') * 1000 AS INTEGER)"

/** Stores each setting only where it is absent, so that a person's choice survives a second run. */
export function seedSettings(defaults: Record<string, string>): string {
  const rows = Object.entries(defaults).map(([key, value]) => `('${key}', '${value}', ${NOW_MS})`)
  return `INSERT OR IGNORE INTO desktop_settings (key, value, updated_at) VALUES ${rows.join(', ')};`
}
