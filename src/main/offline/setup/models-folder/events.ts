import type { Db } from '@main/database/statements'
import { recordSystemEvent, type SystemEvent } from '@main/database/system-events'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { createLogger } from '@node/log'

const SOURCE = 'models-folder'

const log = createLogger(SOURCE)

/** Never throws. */
export function recordModelsFolderEvent(
  db: Db,
  eventType: 'folder_unavailable' | 'folder_available' | 'move_started' | 'move_ended' | 'move_failed',
  severity: SystemEvent['severity'],
  payload: Record<string, unknown> = {},
): void {
  log[severity === 'info' ? 'info' : 'warn'](`${eventType} ${JSON.stringify(payload)}`)
  addBreadcrumb({ category: SOURCE, message: eventType, level: severity, data: payload })
  try {
    recordSystemEvent(db, { eventType, source: SOURCE, severity, payload, userId: null })
  } catch (error) {
    log.warn('system_events insert failed:', error)
  }
}
