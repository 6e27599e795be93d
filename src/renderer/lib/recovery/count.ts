import { desktop, logFailure } from '@renderer/lib/desktop'
import { onSavesChange } from '@renderer/lib/recording/save-heartbeat'
import type { Unsubscribe } from '@shared/events'
import { MINUTE } from '@shared/time/durations'
import { useEffect, useState } from 'react'

const RECOVERABLE_COUNT_EVENT = 'recoverable-count'

/** For a part of the page that has just counted by itself. */
export function emitRecoverableCount(count: number): void {
  window.dispatchEvent(new CustomEvent(RECOVERABLE_COUNT_EVENT, { detail: { count } }))
}

/** For whoever has just changed it. Never rejects. */
export async function renewRecoverableCount(): Promise<void> {
  await countNow().then(emitRecoverableCount, logFailure('[Recovery] the count was not renewed:'))
}

export function onRecoverableCount(listener: (count: number) => void): Unsubscribe {
  const onCount = (event: Event) => {
    if (event instanceof CustomEvent && typeof event.detail?.count === 'number') listener(event.detail.count)
  }
  window.addEventListener(RECOVERABLE_COUNT_EVENT, onCount)
  return () => window.removeEventListener(RECOVERABLE_COUNT_EVENT, onCount)
}

/** Null until the first scan has finished. A scan that fails leaves the last count. */
export function useRecoverableCount({ pollIntervalMs = MINUTE } = {}): number | null {
  const [count, setCount] = useState<number | null>(null)

  useEffect(() => onRecoverableCount(setCount), [])
  useEffect(() => {
    let isMounted = true
    async function scan() {
      const found = await countNow().catch(() => null)
      if (isMounted && found !== null) setCount(found)
    }
    void scan()
    const poll = setInterval(scan, pollIntervalMs)
    const stopFollowingSaves = onSavesChange(scan)
    // The page of another window may have died with a recording.
    const stopFollowingCaptures = desktop.recording.subscribe(({ interrupted }) => interrupted && scan())
    return () => {
      isMounted = false
      stopFollowingCaptures()
      clearInterval(poll)
      stopFollowingSaves()
    }
  }, [pollIntervalMs])
  return count
}

async function countNow(): Promise<number> {
  return (await import('./scan')).scanRecoverableCount()
}
