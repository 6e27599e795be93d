import { runInBackground } from '@main/background'
import { onReachabilityChanged } from '@main/cloud/reachability'
import { combineStops, type Stop } from '@main/lifecycle'
import { onAccessTokenChanged } from '@main/session'
import { SECOND } from '@shared/time/durations'

const QUEUE_POLL_INTERVAL_MS = 10 * SECOND

/** Calls `work` at each interval, and at once when the cloud answers again or somebody has signed in. */
export function onSyncDue(label: string, work: () => Promise<unknown>, intervalMs = QUEUE_POLL_INTERVAL_MS): Stop {
  const run = () => runInBackground(label, work)
  const timer = setInterval(run, intervalMs).unref()
  return combineStops(
    onReachabilityChanged((isReachable) => isReachable && run()),
    onAccessTokenChanged(run),
    () => clearInterval(timer),
  )
}
