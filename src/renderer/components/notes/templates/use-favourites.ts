import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { isNonEmptyText } from '@shared/json'
import { useState } from 'react'

const storageKey = () => namespacedCacheKey('templates', 'favourites')

/** The ids of the templates that this account marked on this computer. */
export function useFavourites(): [ids: string[], toggle: (id: string) => void] {
  const [ids, setIds] = useState(() => {
    const stored = localStore.readJson(storageKey())
    return Array.isArray(stored) ? stored.filter(isNonEmptyText) : []
  })

  function toggle(id: string) {
    const next = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]
    setIds(next)
    localStore.writeJson(storageKey(), next)
  }
  return [ids, toggle]
}
