import { statSync } from 'node:fs'
import { AppError } from '@shared/errors'
import { type Db, quoteName, storedTablesOf } from '../statements'
import { isMarkedDamaged, wasDamageFoundInThisRun } from './damage'

/** Reading every page of a larger file would be felt at each start; there, the query that meets damage reports it. */
const CHECK_UP_TO_BYTES = 32 * 1024 * 1024

/** Small, and checked in a file of any size: the start reads them before there is a window to offer the repair in. */
const NEEDED_AT_START = ['desktop_settings', 'sync_state']

/** Opening reads only the first pages. This throws a corruption error for damage that lies behind them. */
export function assertUndamaged(db: Db): void {
  // A late write during quit opens the file again, and that is no moment for a rebuild.
  if (db.memory || wasDamageFoundInThisRun(db.name)) return
  const finding = findDamage(db)
  if (finding) throw new AppError('SQLITE_CORRUPT', `database disk image is malformed: ${finding}`)
}

function findDamage(db: Db): string | null {
  if (isMarkedDamaged(db.name)) return 'a query of the last run found damage'
  const { size } = statSync(db.name)
  // SQLite reads the missing end of a last page as zeros, without a word. Only a journal can still supply it.
  const endsInsideAPage = size % Number(db.pragma('page_size', { simple: true })) !== 0
  if (endsInsideAPage && !statSync(`${db.name}-wal`, { throwIfNoEntry: false })?.size) return 'the file is cut short'
  const tables = storedTablesOf(db).filter(({ name }) => size <= CHECK_UP_TO_BYTES || NEEDED_AT_START.includes(name))
  // Table by table, because a check of the whole file also tokenises every indexed transcript again.
  for (const { name } of tables) {
    const verdict = String(db.pragma(`quick_check(${quoteName(name)})`, { simple: true }))
    if (verdict !== 'ok') return verdict
  }
  return null
}
