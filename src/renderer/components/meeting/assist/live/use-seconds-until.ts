import { SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'

/** Whole seconds, rounded up. `time` counts from the epoch; without one it is 0. */
export function useSecondsUntil(time?: number | null): number {
  const [seconds, setSeconds] = useState(() => secondsUntil(time))
  useEffect(() => {
    const timer = setInterval(update, SECOND)
    function update() {
      const left = secondsUntil(time)
      setSeconds(left)
      if (left === 0) clearInterval(timer)
    }
    update()
    return () => clearInterval(timer)
  }, [time])
  return seconds
}

function secondsUntil(time: number | null | undefined): number {
  return Math.max(0, Math.ceil(((time ?? 0) - Date.now()) / SECOND))
}
