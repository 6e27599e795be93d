/*
 * Keeps a component's view of the offline grace current from two sources: a snapshot, read on
 * mount, every minute and when the grace begins, and a flag that two window events switch. The
 * flag changes at once, without waiting for a snapshot.
 */
import { desktop } from '@renderer/lib/desktop'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { MINUTE } from '@shared/time/durations'
import { useCallback, useEffect, useState } from 'react'
import { confirmOnline, isOnOfflineGrace, type OfflineAuthSnapshot, readOfflineAuthSnapshot } from './offline-grace'

const POLL_INTERVAL_MS = MINUTE

/** A snapshot that allows the grace says that the person could go on offline; `degradedNow` says that they do. */
export function useOfflineAuthState() {
  const [state, setState] = useState<OfflineAuthSnapshot | null>(null)
  const [degradedNow, setDegradedNow] = useState(isOnOfflineGrace)
  // Its identity is stable, so the effect below sets up one timer per mount and not one per
  // render.
  const refresh = useCallback(async () => setState(await readOfflineAuthSnapshot()), [])

  useWindowEvent('offline-auth-grace-active', () => {
    setDegradedNow(true)
    void refresh()
  })
  useWindowEvent('auth-online-confirmed', () => setDegradedNow(false))

  useEffect(() => {
    void refresh()
    const timer = setInterval(refresh, POLL_INTERVAL_MS)
    desktop.auth.onAuthOnlineConfirmed(confirmOnline)
    return () => {
      clearInterval(timer)
      desktop.auth.offAuthOnlineConfirmed(confirmOnline)
    }
  }, [refresh])

  return { state, degradedNow, refresh }
}
