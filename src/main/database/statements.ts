/** Every table module queries SQLite through this file: statements are prepared once, and damage is detected in one place. */
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import type { Database, Statement } from 'better-sqlite3'
import { markDamaged } from './recovery/damage'

export type Db = Database

const prepared = new WeakMap<Db, Map<string, Statement>>()

export function selectAll<Row>(db: Db, sql: string, ...values: unknown[]): Row[] {
  return withStatement(db, sql, (statement) => statement.pluck(false).all(...values) as Row[])
}

export function selectRow<Row>(db: Db, sql: string, ...values: unknown[]): Row | null {
  return withStatement(db, sql, (statement) => (statement.pluck(false).get(...values) as Row | undefined) ?? null)
}

/** The first column of every row. */
export function selectValues<Value>(db: Db, sql: string, ...values: unknown[]): Value[] {
  return withStatement(db, sql, (statement) => statement.pluck().all(...values) as Value[])
}

/** The first column of the first row. */
export function selectValue<Value>(db: Db, sql: string, ...values: unknown[]): Value | null {
  return withStatement(db, sql, (statement) => (statement.pluck().get(...values) as Value | undefined) ?? null)
}

/** Returns how many rows changed. */
export function execute(db: Db, sql: string, ...values: unknown[]): number {
  return withStatement(db, sql, (statement) => statement.run(...values).changes)
}

/** All of `work` or none of it. Inside another transaction it becomes a part of that one. */
export function transaction<Result>(db: Db, work: () => Result): Result {
  // The search index is written at the commit, which can therefore find damage that no statement found.
  return withDamageDetection(db, db.transaction(work))
}

function withStatement<Result>(db: Db, sql: string, use: (statement: Statement) => Result): Result {
  return withDamageDetection(db, () => use(prepareOnce(db, sql)))
}

function withDamageDetection<Result>(db: Db, work: () => Result): Result {
  try {
    return work()
  } catch (error) {
    if (isCorruptDatabaseError(error)) markDamaged(db.name, error)
    throw error
  }
}

function prepareOnce(db: Db, sql: string): Statement {
  const statements = prepared.get(db) ?? new Map<string, Statement>()
  prepared.set(db, statements)
  const statement = statements.get(sql) ?? db.prepare(sql)
  statements.set(sql, statement)
  return statement
}
