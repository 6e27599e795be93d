import { constants, setPriority } from 'node:os'
import { findDamageInTables } from '@main/database/recovery/check'
import { serveParent } from '@node/processes/worker-side'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import { storedTablesOf } from '@node/sqlite/tables'
import { errorMessage } from '@shared/errors'
import Sqlite from 'better-sqlite3'
import { databaseCheckWorker } from './database-check-protocol'

setPriority(constants.priority.PRIORITY_LOW)
serveParent(databaseCheckWorker, ({ path }, post) => post({ damage: findDamage(path) }))

function findDamage(path: string): string | null {
  const db = new Sqlite(path, { readonly: true, fileMustExist: true })
  try {
    return findDamageInTables(db, storedTablesOf(db)) ?? null
  } catch (error) {
    if (!isCorruptDatabaseError(error)) throw error
    return errorMessage(error)
  } finally {
    db.close()
  }
}
