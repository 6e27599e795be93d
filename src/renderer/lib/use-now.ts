import { useEffect, useState } from 'react'

/** The time, renewed whenever a clock that shows `everyMs` moves on. */
export function useNow(everyMs: number): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    let timer: number
    const wait = () => {
      timer = window.setTimeout(tick, everyMs - (Date.now() % everyMs))
    }
    const tick = () => {
      setNow(Date.now())
      wait()
    }
    wait()
    return () => clearTimeout(timer)
  }, [everyMs])
  return now
}
