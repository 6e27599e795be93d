/*
 * Keeps the reason why the offline features failed to start, until the process ends, for pages to
 * ask about.
 */
import type { OfflineInitFailure } from '@bridge/namespaces/app'
import { errorMessage } from '@shared/errors'

let failure: OfflineInitFailure | null = null

/** Only the first failure is kept: later ones usually follow from it. */
export function markOfflineInitFailed(error: unknown): void {
  if (!isOfflineInitDegraded()) failure = { message: describe(error), at: Date.now() }
}

export function getOfflineInitFailure(): OfflineInitFailure | null {
  return failure
}

function isOfflineInitDegraded(): boolean {
  return failure !== null
}

function describe(error: unknown): string {
  // Anything can be thrown, even a value whose conversion to text throws; the failure must be
  // recorded all the same.
  try {
    return errorMessage(error)
  } catch {
    return 'offline feature initialisation failed (error was not stringifiable)'
  }
}
