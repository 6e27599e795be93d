/** Writes built from an object. Column names always come from a table's module, never from a page. */
import { type Db, execute } from './statements'

export type Columns = Record<string, unknown>

/** The given values of the whitelisted columns; every other key is dropped. */
export function pickColumns<Row extends object>(values: Row, whitelist: readonly (keyof Row & string)[]): Columns {
  return Object.fromEntries(whitelist.flatMap((name) => (values[name] === undefined ? [] : [[name, values[name]]])))
}

/** `onConflict` is the text that follows ON CONFLICT. Returns whether a row was written. */
export function insertRow(db: Db, table: string, row: Columns, onConflict?: string): boolean {
  const names = Object.keys(row)
  const insert = `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`
  return execute(db, onConflict ? `${insert} ON CONFLICT ${onConflict}` : insert, Object.values(row)) > 0
}

/** The conflict clause of an upsert that replaces these columns and keeps the others. */
export function replacing(...names: string[]): string {
  return `DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`).join(', ')}`
}

/** Sets the columns, and `updated_at` to now unless they bring their own. Without a column nothing happens. */
export function updateRows(db: Db, table: string, changes: Columns, where: string, ...values: unknown[]): number {
  if (Object.keys(changes).length === 0) return 0
  const stamped = { updated_at: Date.now(), ...changes }
  const assignments = Object.keys(stamped).map((name) => `${name} = ?`)
  return execute(db, `UPDATE ${table} SET ${assignments.join(', ')} WHERE ${where}`, Object.values(stamped), values)
}

/** A caller's limit for LIMIT: anything but a finite number above 0 means all rows. */
export function limitOrAll(limit: number | undefined): number {
  return typeof limit === 'number' && Number.isFinite(limit) && limit > 0
    ? Math.min(Math.floor(limit), Number.MAX_SAFE_INTEGER)
    : -1
}
