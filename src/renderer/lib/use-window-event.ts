import { useEffect, useEffectEvent } from 'react'

/** Listens on the window while the component is mounted. The listener always sees the latest render. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
  { capture = false } = {},
): void {
  const onEvent = useEffectEvent(listener)
  useEffect(() => {
    const listening = new AbortController()
    window.addEventListener(name, (event) => onEvent(event), { capture, signal: listening.signal })
    return () => listening.abort()
  }, [name, capture])
}
