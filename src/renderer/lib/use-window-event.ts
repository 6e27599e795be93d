import { useEffectEvent, useLayoutEffect } from 'react'

/**
 * Listens on the window while the component is mounted: from before its first paint, so that no key is lost that is
 * pressed as soon as a page shows. The listener always sees the latest render.
 */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
  { capture = false } = {},
): void {
  const onEvent = useEffectEvent(listener)
  useLayoutEffect(() => {
    const listening = new AbortController()
    window.addEventListener(name, (event) => onEvent(event), { capture, signal: listening.signal })
    return () => listening.abort()
  }, [name, capture])
}
