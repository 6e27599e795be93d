import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { useState } from 'react'
import { useLocation, useNavigationType } from 'react-router'

interface ListPlace {
  offset: number
  activeKey?: string
}

const placeByAddress = new Map<string, ListPlace>()

onSignOutCleanup(() => placeByAddress.clear())

/** Where the person is in the list, kept current by the list. Back returns there; any other arrival starts at the top. */
export function useListPlace(): ListPlace {
  const { search } = useLocation()
  const isReturn = useNavigationType() === 'POP'
  const [place] = useState(() => {
    const found = (isReturn && placeByAddress.get(search)) || { offset: 0 }
    placeByAddress.set(search, found)
    return found
  })
  return place
}
