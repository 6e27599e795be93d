import { powerMonitor } from '@bridge/namespaces/power-monitor'
import { getShell } from '@main/shell'
import { broadcast } from './push'

/** Tells every page when the computer sleeps or wakes and when its screen is locked, so that a recording can react. */
export function forwardPowerEvents(): void {
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const) {
    getShell().power.on(event, () => broadcast(powerMonitor.subscribe, { event, at: Date.now() }))
  }
}
