/** Which hints a person has closed. Each account on this computer has its own. */

import { localStore } from '@renderer/lib/local-store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { Emitter } from '@shared/events'
import { useSyncExternalStore } from 'react'

const HELP_KEY_PREFIX = 'qv_help_'
const DISMISSED = '1'

const changes = new Emitter<{ change: [] }>()
const onChange = (listener: () => void) => changes.on('change', listener)
/** What the storage refused. Such a hint still has to go when it is closed. */
const unsaved = new Set<string>()

export const bannerKey = (sectionKey: string) => ownKey(`banner_${sectionKey}`)
export const hotspotKey = (key: string) => ownKey(`hotspot_${key}`)

function ownKey(name: string): string {
  return `${HELP_KEY_PREFIX}${getCurrentUserId() ?? 'anon'}_${name}`
}

export function useHelpDismissed(fullKey: string) {
  const dismissed = useSyncExternalStore(onChange, () => unsaved.has(fullKey) || localStore.read(fullKey) === DISMISSED)
  return {
    dismissed,
    dismiss() {
      if (!localStore.write(fullKey, DISMISSED)) unsaved.add(fullKey)
      changes.emit('change')
    },
    reset() {
      localStore.remove(fullKey)
      unsaved.delete(fullKey)
      changes.emit('change')
    },
  }
}

/** Brings back every hint, for all accounts on this computer. */
export function resetAllHelpDismissals(): void {
  localStore.removeAll(HELP_KEY_PREFIX)
  unsaved.clear()
  changes.emit('change')
}
