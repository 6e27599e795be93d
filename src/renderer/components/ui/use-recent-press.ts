import { SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'

const SHOWN_FOR = 2 * SECOND

/** True for a moment after `mark` was called, to show that a press has worked. */
export function useRecentPress(): [isRecent: boolean, mark: () => void] {
  const [pressedAt, setPressedAt] = useState<number | null>(null)
  useEffect(() => {
    if (pressedAt === null) return
    const timer = setTimeout(() => setPressedAt(null), SHOWN_FOR)
    return () => clearTimeout(timer)
  }, [pressedAt])
  return [pressedAt !== null, () => setPressedAt(Date.now())]
}
