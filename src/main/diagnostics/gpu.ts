/*
 * Asks the shell for details of the graphics hardware, waits at most 15 seconds, and logs a
 * summary and the feature status as JSON.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'

const log = createLogger('GPU-DIAG')

const GPU_INFO_TIMEOUT_MS = 15 * SECOND

/** Two lines that tell support what draws the application. */
export async function logGpuDiagnostics(isHardwareAccelerated: boolean): Promise<void> {
  // The delay resolves to null, which marks a timeout below. Without a ref, the timer does not
  // keep the process alive.
  const info = await Promise.race([getShell().app.getGpuInfo(), delay(GPU_INFO_TIMEOUT_MS, null, { ref: false })])
  // After a timeout these are all undefined, and JSON.stringify leaves them out.
  const { displayType, glRenderer, glImplementationParts, inProcessGpu } = info?.auxAttributes ?? {}
  const summary = {
    hardwareAccelerationSetting: isHardwareAccelerated ? 'on' : 'off',
    timedOut: info === null,
    displayType,
    glRenderer,
    glImplementationParts,
    inProcessGpu,
    devices: info?.devices ?? [],
  }
  log.info(`use-angle=default info=${JSON.stringify(summary)}`)
  log.info(`featureStatus=${JSON.stringify(info?.featureStatus ?? {})}`)
}
