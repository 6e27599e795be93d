import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { useState } from 'react'
import { useLocation, useNavigationType } from 'react-router'

interface ListPlace {
  offset: number
  activeKey?: string
}

const placeByAddress = new Map<string, ListPlace>()

onSignOutCleanup(() => placeByAddress.clear())

/**
 * Where the person is in the list, kept current by the list. Back returns there; any other arrival starts at the top.
 * `list` names one whose address changes with what is picked in it.
 */
export function useListPlace(list?: string): ListPlace {
  const { pathname, search } = useLocation()
  const address = list ?? pathname + search
  const isReturn = useNavigationType() === 'POP'
  const [place] = useState(() => {
    const found = (isReturn && placeByAddress.get(address)) || { offset: 0 }
    placeByAddress.set(address, found)
    return found
  })
  return place
}
