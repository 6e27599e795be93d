/** Whether the cloud service answers, asked every half minute and whenever somebody signs in. */
import { auth } from '@bridge/namespaces/auth'
import { network } from '@bridge/namespaces/network'
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import { recordHealthCheckOk } from '@main/database/sync/offline-state'
import { combineStops, type Stop } from '@main/lifecycle'
import { onUserChanged } from '@main/session'
import { broadcast } from '@main/window/push'
import { Emitter, type Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { onCloudLocated } from './addresses'
import { requestCloudAnonymously } from './client'
import { touchLastOnline } from './last-online'

const PING_INTERVAL_MS = 30 * SECOND
const PING_TIMEOUT_MS = 5 * SECOND

const events = new Emitter<{ changed: [isReachable: boolean] }>()
let isLastReachable = false
let latestPing = 0

export function isCloudReachable(): boolean {
  return isLastReachable
}

export function onReachabilityChanged(listener: (isReachable: boolean) => void): Unsubscribe {
  return events.on('changed', listener)
}

export function watchReachability(): Stop {
  const timer = setInterval(pingCloud, PING_INTERVAL_MS).unref()
  pingCloud()
  return combineStops(
    onCloudLocated(pingCloud),
    onUserChanged((userId) => userId && pingCloud()),
    () => clearInterval(timer),
    // The answer to a ping that is under way is no longer reported.
    () => latestPing++,
  )
}

/** Asks now, and returns the answer. */
export async function pingHealth(): Promise<boolean> {
  const ping = ++latestPing
  const isReachable = await requestCloudAnonymously('/api/v1', { timeoutMs: PING_TIMEOUT_MS, mayBeEmpty: true }).then(
    () => true,
    () => false,
  )
  if (ping === latestPing) report(isReachable)
  return isReachable
}

function pingCloud(): void {
  runInBackground('[Cloud] the health ping', pingHealth)
}

function report(isReachable: boolean): void {
  const hasChanged = isReachable !== isLastReachable
  isLastReachable = isReachable
  // A page that has just loaded takes the service for reachable, so a failure is told every time.
  if (hasChanged || !isReachable) broadcast(network.onReachabilityChanged, { isReachable })
  if (hasChanged) events.emit('changed', isReachable)
  if (isReachable) {
    touchLastOnline()
    broadcast(auth.onAuthOnlineConfirmed)
    if (!isDatabaseClosed() && !isDatabaseUnavailable()) recordHealthCheckOk(getDatabase(), Date.now())
  }
}
