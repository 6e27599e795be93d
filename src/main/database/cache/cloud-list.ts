import { createLogger } from '@node/log'
import { isNonEmptyText, isRecord } from '@shared/json'

const log = createLogger('CacheDB')

export type CloudObject = Record<string, unknown> & { id: string }

/** An entry without an id can be neither stored nor found again, and is left out. */
export function identifiedObjects(list: unknown[]): CloudObject[] {
  return list.filter((entry): entry is CloudObject => isRecord(entry) && isNonEmptyText(entry.id))
}

/** A response of the cloud that was cut short must not delete valid rows. */
export function mayPrune(kind: 'session' | 'transcript', listed: number, cached: number): boolean {
  if (listed === 0) return false
  if (listed >= cached * 0.5) return true
  log.warn(`Skipping ${kind} prune: server returned ${listed} but cache has ${cached} - possible partial response`)
  return false
}
