import { isLeavingPage } from '@renderer/lib/navigation/page-history'
import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { carryOver } from './moved'

/** Takes an open page along once its recording has another id. `hrefOf` gives its new address. */
export function useFollowRecording(from: string, to: string | null, hrefOf: (id: string) => string): void {
  const { pathname, search, state } = useLocation()
  const navigate = useNavigate()
  const move = useEffectEvent((to: string) => {
    carryOver(from, to)
    if (!isLeavingPage(pathname)) void navigate(hrefOf(to) + search, { replace: true, state })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each pair of ids
  useEffect(() => {
    if (to) move(to)
  }, [from, to])
}
