import type { Unsubscribe } from '@shared/events'
import { useEffect, useEffectEvent, useState } from 'react'
import { logFailure } from './desktop'

/** Follows a push of the main process while the component is mounted. The listener always sees the latest render. */
export function useSubscription<Payload extends unknown[]>(
  subscribe: (listener: (...payload: Payload) => void) => Unsubscribe,
  listener: (...payload: Payload) => void,
): void {
  const onPush = useEffectEvent(listener)
  useEffect(() => subscribe((...payload) => onPush(...payload)), [subscribe])
}

/** What the main process has pushed last. Until its first push it is asked; null until it has answered. */
export function usePushedValue<Value>(
  subscribe: (listener: (value: Value) => void) => Unsubscribe,
  read: () => Promise<Value>,
  failure: string,
): Value | null {
  const [value, setValue] = useState<Value | null>(null)
  useEffect(() => {
    let isReadOutdated = false
    const unsubscribe = subscribe((pushed) => {
      isReadOutdated = true
      setValue(() => pushed)
    })
    read().then((answer) => isReadOutdated || setValue(() => answer), logFailure(failure))
    return () => {
      isReadOutdated = true
      unsubscribe()
    }
  }, [subscribe, read, failure])
  return value
}
