import type { Database } from 'better-sqlite3'
import { isCorruptDatabaseError } from './errors'
import { quoteName } from './tables'

/** Behind damage, each of the next this many rowids is tried; further on, every step is this share of the way gone. */
const PROBE_DENSITY = 64
const GIVE_UP_AFTER_ROWIDS = 2 ** 24

type NumberedRow = [rowid: number, ...values: unknown[]]

/**
 * Every row of a damaged table that can still be read, one at a time and each once. A scan ends at the first bad
 * page, but a search by rowid goes around it: so after damage this probes for the next readable row, and from
 * there reads back to the damage and on to the end.
 */
export function* readableRows(
  damaged: Database,
  table: string,
  columns: string[],
  onDamage: (error: unknown) => void,
): Generator<unknown[]> {
  const select = `SELECT rowid, ${columns.map(quoteName).join(', ')} FROM ${quoteName(table)}`
  const ascending = damaged.prepare<[number], NumberedRow>(`${select} WHERE rowid > ? ORDER BY rowid`).raw()
  const descending = damaged
    .prepare<[number, number], NumberedRow>(`${select} WHERE rowid > ? AND rowid <= ? ORDER BY rowid DESC`)
    .raw()
  let position = 0

  /** Returns whether it came to the end. */
  function* read(rows: Iterable<NumberedRow>): Generator<unknown[], boolean> {
    try {
      for (const [rowid, ...values] of rows) {
        position = Math.max(position, rowid)
        yield values
      }
      return true
    } catch (error) {
      onDamage(error)
      return false
    }
  }

  function findWayPastDamage(): number | null {
    for (let gap = 1; gap < GIVE_UP_AFTER_ROWIDS; gap += Math.ceil(gap / PROBE_DENSITY)) {
      try {
        ascending.get(position + gap)
        return position + gap > position ? position + gap : null
      } catch (error) {
        if (!isCorruptDatabaseError(error)) return null
      }
    }
    return null
  }

  while (!(yield* read(ascending.iterate(position)))) {
    const beyond = findWayPastDamage()
    if (beyond === null) return
    yield* read(descending.iterate(position, beyond))
    position = beyond
  }
}
