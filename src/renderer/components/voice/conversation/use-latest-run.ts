import { useCallback, useEffect, useRef } from 'react'

/** Each call ends the run before it, and the last one ends with the component. Returns the new run's signal. */
export function useLatestRun(): () => AbortSignal {
  const running = useRef(new AbortController())
  useEffect(() => () => running.current.abort(), [])
  return useCallback(() => {
    running.current.abort()
    running.current = new AbortController()
    return running.current.signal
  }, [])
}
