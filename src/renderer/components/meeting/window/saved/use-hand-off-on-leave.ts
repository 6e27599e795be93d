import { SECOND } from '@shared/time/durations'
import { useCallback, useEffect, useRef } from 'react'

const HAND_OFF_FALLBACK_MS = 5 * SECOND

type HandOff = (go: () => void, finish: () => void) => void

/** Tidies up after the next page has taken over. Done before, the start screen would flash up in between. */
export function useHandOffOnLeave(fallbackMs = HAND_OFF_FALLBACK_MS): HandOff {
  const finishPending = useRef<() => void>(null)
  useEffect(() => () => finishPending.current?.(), [])

  return useCallback(
    (go, finish) => {
      if (finishPending.current) return
      const timer = setTimeout(finishOnce, fallbackMs)
      function finishOnce(): void {
        clearTimeout(timer)
        finishPending.current = null
        finish()
      }
      finishPending.current = finishOnce
      try {
        go()
      } catch (error) {
        console.warn('[hand-off] navigation failed; tidying up now:', error)
        finishOnce()
      }
    },
    [fallbackMs],
  )
}
