import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useState } from 'react'

/** `auto`: screenshots are also taken by themselves, in a screen recording and beside a meeting. */
type ShotPref = 'auto'

export function loadShotPref(name: ShotPref): boolean {
  return localStore.read(namespacedCacheKey('screenshots', name)) === 'true'
}

function saveShotPref(name: ShotPref, isOn: boolean): void {
  localStore.write(namespacedCacheKey('screenshots', name), `${isOn}`)
}

/** A switch that is off until the person turns it on, and remembers that. */
export function useRememberedToggle(name: ShotPref): [isOn: boolean, set: (isOn: boolean) => void] {
  const [isOn, setOn] = useState(() => loadShotPref(name))
  function set(next: boolean) {
    saveShotPref(name, next)
    setOn(next)
  }
  return [isOn, set]
}
