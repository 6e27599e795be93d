import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useState } from 'react'

const storageKey = () => namespacedCacheKey('screenshots', 'auto')

/** Whether screenshots are also taken by themselves, in a screen recording and beside a meeting. */
export function loadAutoShots(): boolean {
  return localStore.read(storageKey()) === 'true'
}

/** A switch that is off until the person turns it on, and remembers that. */
export function useAutoShots(): [isOn: boolean, set: (isOn: boolean) => void] {
  const [isOn, setOn] = useState(loadAutoShots)
  function set(next: boolean) {
    localStore.write(storageKey(), `${next}`)
    setOn(next)
  }
  return [isOn, set]
}
