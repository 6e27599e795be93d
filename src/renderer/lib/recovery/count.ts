import { desktop, logFailure } from '@renderer/lib/desktop'
import { onSavesChange } from '@renderer/lib/recording/save-heartbeat'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Unsubscribe } from '@shared/events'
import { MINUTE } from '@shared/time/durations'
import { useEffect, useState } from 'react'

const RECOVERABLE_COUNT_EVENT = 'recoverable-count'

let lastBegun = 0
let lastShown = 0

// What is still being counted is not for the next person.
onSignOutCleanup(() => {
  lastShown = ++lastBegun
})

/**
 * Call it before the recordings are looked for. Returns the function that shows their count. Of two that overlap, the one
 * that began later knows more: the other is not shown after it.
 */
export function beginRecoverableCount(): (count: number) => void {
  const thisCount = ++lastBegun
  return (count) => {
    if (thisCount < lastShown) return
    lastShown = thisCount
    window.dispatchEvent(new CustomEvent(RECOVERABLE_COUNT_EVENT, { detail: { count } }))
  }
}

/** For whoever has just changed it. Never rejects. */
export async function renewRecoverableCount(): Promise<void> {
  const show = beginRecoverableCount()
  await countNow().then(show, logFailure('[Recovery] the count was not renewed:'))
}

function onRecoverableCount(listener: (count: number) => void): Unsubscribe {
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
    void renewRecoverableCount()
    const poll = setInterval(renewRecoverableCount, pollIntervalMs)
    const stopFollowingSaves = onSavesChange(renewRecoverableCount)
    // The page of another window may have died with a recording.
    const stopFollowingCaptures = desktop.recording.subscribe(({ interrupted }) => {
      if (interrupted) void renewRecoverableCount()
    })
    return () => {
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
