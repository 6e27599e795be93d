/**
 * Damage that is found while the application runs. A rebuild can take a minute and a meeting may be
 * recording, so it waits for the next start: a marker beside the file carries the finding there, and until then
 * the pages offer a restart.
 */
import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { Emitter, type Unsubscribe } from '@shared/events'

const log = createLogger('Database')

const foundInThisRun = new Set<string>()
const events = new Emitter<{ damaged: [] }>()

export function markDamaged(dbPath: string, cause: unknown): void {
  if (wasDamageFoundInThisRun(dbPath)) return
  foundInThisRun.add(dbPath)
  log.error('Damage was found; the database is rebuilt at the next start:', cause)
  try {
    writeFileSync(markerOf(dbPath), errorMessage(cause))
  } catch (error) {
    log.warn('could not mark the database as damaged:', error)
  }
  events.emit('damaged')
}

export function onDatabaseDamaged(listener: () => void): Unsubscribe {
  return events.on('damaged', listener)
}

export function wasDamageFoundInThisRun(dbPath: string): boolean {
  return foundInThisRun.has(dbPath)
}

export function isMarkedDamaged(dbPath: string): boolean {
  return existsSync(markerOf(dbPath))
}

export function clearDamageMark(dbPath: string): void {
  foundInThisRun.delete(dbPath)
  rmSync(markerOf(dbPath), { force: true })
}

function markerOf(dbPath: string): string {
  return `${dbPath}.damaged`
}
