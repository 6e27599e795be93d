import type { OfflineInitFailure } from '@bridge/namespaces/app'
import { createLogger } from '@main/log'
import { errorMessage } from '@shared/errors'

const log = createLogger('Main')

let failure: OfflineInitFailure | null = null

/** Only the first failure is kept: it is the one that left every later handler unregistered. */
export function markOfflineInitFailed(error: unknown): void {
  log.error('the features on this computer could not be started:', error)
  failure ??= { message: describe(error), at: Date.now() }
}

export function getOfflineInitFailure(): OfflineInitFailure | null {
  return failure
}

function describe(error: unknown): string {
  try {
    return errorMessage(error)
  } catch {
    return 'offline feature initialisation failed (error was not stringifiable)'
  }
}
