/** What keeps two accounts on one computer apart in the pages. Stores import this as they load, so it imports none. */

import { Emitter, type Unsubscribe } from '@shared/events'
import { getCurrentUserId } from './current-user'

const cleanups = new Emitter<{ reset: [] }>()

/** The storage key of a preference that each account keeps for itself. */
export function namespacedCacheKey(prefix: string, key: string): string {
  return [prefix, getCurrentUserId() ?? 'signed-out', key].join(':')
}

/** Registers how a store forgets its user. It runs in every window whenever the user leaves, possibly twice. */
export function onSignOutCleanup(reset: () => void): Unsubscribe {
  return cleanups.on('reset', reset)
}

export function resetUserStores(): void {
  cleanups.emit('reset')
}
