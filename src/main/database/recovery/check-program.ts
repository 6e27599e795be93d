/** A program of its own: checks the database at the given path, and prints the damage that it finds, if any. */
import { constants, setPriority } from 'node:os'
import { errorMessage } from '@shared/errors'
import Sqlite from 'better-sqlite3'
import { storedTablesOf } from '../statements'
import { findDamageInTables } from './check'
import { isCorruptDatabaseError } from './damage'

setPriority(constants.priority.PRIORITY_LOW)
const db = new Sqlite(process.argv[2], { readonly: true, fileMustExist: true })
try {
  process.stdout.write(findDamageInTables(db, storedTablesOf(db)) ?? '')
} catch (error) {
  if (!isCorruptDatabaseError(error)) throw error
  process.stdout.write(errorMessage(error))
} finally {
  db.close()
}
