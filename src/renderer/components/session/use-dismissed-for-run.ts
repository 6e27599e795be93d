import { windowStore } from '@renderer/lib/local-store'
import { useState } from 'react'

/** A notice that was dismissed comes back at the next start. */
export function useDismissedForRun(key: string): [isDismissed: boolean, dismiss: () => void] {
  const [isDismissed, setDismissed] = useState(() => windowStore.read(key) === 'true')
  function dismiss() {
    windowStore.write(key, 'true')
    setDismissed(true)
  }
  return [isDismissed, dismiss]
}
