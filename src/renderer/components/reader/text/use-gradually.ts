import { useEffect, useState } from 'react'

/** The first part is on screen at once. */
const FIRST = 1
/** Drawn within about a frame. */
const STEP = 3

/**
 * How many parts are drawn by now. The page answers between two steps. A transition would start over with every tick of
 * the player.
 */
export function useGradually(total: number): number {
  const [count, setCount] = useState(FIRST)
  useEffect(() => {
    if (count >= total) return
    const timer = setTimeout(() => setCount(count + STEP))
    return () => clearTimeout(timer)
  }, [count, total])
  return Math.min(count, total)
}
