import { useEffect, useState } from 'react'

/** The value once it has stayed the same this long; until then the one before, and null at first. */
export function useSettled<Value>(value: Value, quietMs: number): Value | null {
  const [settled, setSettled] = useState<Value | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), quietMs)
    return () => clearTimeout(timer)
  }, [value, quietMs])
  return settled
}
