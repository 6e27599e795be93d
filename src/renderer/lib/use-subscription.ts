import type { Unsubscribe } from '@shared/events'
import { useEffect, useEffectEvent } from 'react'

/** Follows a push of the main process while the component is mounted. The listener always sees the latest render. */
export function useSubscription<Payload extends unknown[]>(
  subscribe: (listener: (...payload: Payload) => void) => Unsubscribe,
  listener: (...payload: Payload) => void,
): void {
  const onPush = useEffectEvent(listener)
  useEffect(() => subscribe((...payload) => onPush(...payload)), [subscribe])
}
