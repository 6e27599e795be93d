import { useCallback, useLayoutEffect, useRef, useState } from 'react'

/** Runs an action at most once at a time, so that a double click starts it once. A refused call gives `undefined`. */
export function useBusyAction<Args extends unknown[], Result>(
  action: (...args: Args) => Promise<Result>,
): [run: (...args: Args) => Promise<Result | undefined>, isBusy: boolean] {
  const [isBusy, setBusy] = useState(false)
  const isRunning = useRef(false)
  const latestAction = useRef(action)
  useLayoutEffect(() => {
    latestAction.current = action
  })

  const run = useCallback(async (...args: Args) => {
    if (isRunning.current) return undefined
    isRunning.current = true
    setBusy(true)
    try {
      return await latestAction.current(...args)
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }, [])

  return [run, isBusy]
}
