import { powerMonitor } from '@bridge/namespaces/power-monitor'
import { combineStops, type Stop } from '@main/lifecycle'
import { getShell } from '@main/shell'
import { broadcast } from './push'

/** Tells every page when the computer sleeps or wakes and when its screen is locked, so that a recording can react. */
export function forwardPowerEvents(): Stop {
  const { power } = getShell()
  const events = ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const
  return combineStops(
    ...events.map((event) => power.on(event, () => broadcast(powerMonitor.subscribe, { event, at: Date.now() }))),
  )
}
