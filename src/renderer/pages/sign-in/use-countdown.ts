import { SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'

/** Whole seconds until the end, by the clock, so that a computer that slept does not wait again. */
export function useCountdown(): [secondsLeft: number, start: (seconds: number) => void] {
  const [endsAt, setEndsAt] = useState(0)
  const [secondsLeft, setSecondsLeft] = useState(0)
  const isRunning = secondsLeft > 0

  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setSecondsLeft(Math.max(0, Math.round((endsAt - Date.now()) / SECOND))), SECOND)
    return () => clearInterval(timer)
  }, [endsAt, isRunning])

  function start(seconds: number) {
    setEndsAt(Date.now() + seconds * SECOND)
    setSecondsLeft(seconds)
  }
  return [secondsLeft, start]
}
