import { useEffect, useState } from 'react'

/** The time, renewed every `everyMs`. */
export function useNow(everyMs: number): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const ticker = setInterval(() => setNow(Date.now()), everyMs)
    return () => clearInterval(ticker)
  }, [everyMs])
  return now
}
