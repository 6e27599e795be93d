import type { OfflineAuthState } from '@bridge/namespaces/auth'
import { desktop } from '@renderer/lib/desktop'

export type OfflineAuthSnapshot = OfflineAuthState

declare global {
  interface WindowEventMap {
    'offline-auth-grace-active': CustomEvent<OfflineAuthSnapshot>
    'auth-online-confirmed': Event
  }
}

let isOnGrace = false

/** For a view that comes on screen after the event. */
export function isOnOfflineGrace(): boolean {
  return isOnGrace
}

export async function readOfflineAuthSnapshot(): Promise<OfflineAuthSnapshot | null> {
  const reply = await desktop.auth.getOfflineState().catch(() => null)
  return reply?.success ? reply.state : null
}

/** Tells the page that it runs on the saved sign-in, when the computer is offline and the grace has not run out. */
export async function enterOfflineGrace(): Promise<OfflineAuthSnapshot | null> {
  if (navigator.onLine) return null
  const snapshot = await readOfflineAuthSnapshot()
  if (!snapshot?.mayUseGrace) return null
  isOnGrace = true
  window.dispatchEvent(new CustomEvent('offline-auth-grace-active', { detail: snapshot }))
  return snapshot
}

export function confirmOnline(): void {
  isOnGrace = false
  window.dispatchEvent(new Event('auth-online-confirmed'))
}
