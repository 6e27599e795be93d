import { MINUTE } from '@shared/time/durations'
import { useCallback, useEffect, useState } from 'react'
import { desktop } from '../desktop'
import { confirmOnline, isOnOfflineGrace, type OfflineAuthSnapshot, readOfflineAuthSnapshot } from './offline-grace'

const POLL_INTERVAL_MS = MINUTE

/** A snapshot that allows the grace says that the person could go on offline; `degradedNow` says that they do. */
export function useOfflineAuthState() {
  const [state, setState] = useState<OfflineAuthSnapshot | null>(null)
  const [degradedNow, setDegradedNow] = useState(isOnOfflineGrace)
  const refresh = useCallback(async () => setState(await readOfflineAuthSnapshot()), [])

  useEffect(() => {
    const onGrace = () => {
      setDegradedNow(true)
      void refresh()
    }
    const onOnline = () => setDegradedNow(false)

    void refresh()
    const timer = setInterval(refresh, POLL_INTERVAL_MS)
    window.addEventListener('offline-auth-grace-active', onGrace)
    window.addEventListener('auth-online-confirmed', onOnline)
    desktop.auth.onAuthOnlineConfirmed(confirmOnline)
    return () => {
      clearInterval(timer)
      window.removeEventListener('offline-auth-grace-active', onGrace)
      window.removeEventListener('auth-online-confirmed', onOnline)
      desktop.auth.offAuthOnlineConfirmed(confirmOnline)
    }
  }, [refresh])

  return { state, degradedNow, refresh }
}
