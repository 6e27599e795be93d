import { openRecording } from '@renderer/lib/navigation/open-recording'
import { previousAddress } from '@renderer/lib/navigation/page-history'
import { neighbours, readerBackWay, readReaderList } from '@renderer/lib/reader/reader-list'
import { useCallback, useMemo } from 'react'
import { useLocation, useNavigate } from 'react-router'

/** Where the reader stands among the other pages. */
export function useReaderList(id: string) {
  const navigate = useNavigate()
  const { state } = useLocation()
  const list = useMemo(() => readReaderList(state), [state])
  const way = useMemo(() => readerBackWay(state, previousAddress()), [state])

  const leave = useCallback(() => void (way.viaHistory ? navigate(-1) : navigate(way.href)), [navigate, way])
  /** In place of this one, so that Back still leads to the list. */
  const openNeighbour = useCallback(
    (id: string) => openRecording(navigate, id, { readerList: list ?? undefined }, { replace: true }),
    [navigate, list],
  )
  return { way, neighbours: neighbours(list, id), leave, openNeighbour }
}
