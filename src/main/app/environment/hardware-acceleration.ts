/** The choice is a marker file, not a setting: the browser needs it before the database is open. */
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { GpuInUse, HardwareAccelerationInfo } from '@bridge/namespaces/system'
import { writeWholeFileSync } from '@main/files/whole-file'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'

const log = createLogger('Main')

export function readHardwareAccelerationEnabled(): boolean {
  return !existsSync(markerPath())
}

/** Applies from the next launch. Throws when the choice cannot be saved. */
export function writeHardwareAccelerationEnabled(enabled: boolean): void {
  if (enabled) rmSync(markerPath(), { force: true })
  else writeWholeFileSync(markerPath(), 'Quorvel draws with the processor while this file is here.\n')
  log.info(`Hardware acceleration set to ${enabled ? 'on' : 'off'} (applies after a restart)`)
}

export async function getHardwareAccelerationInfo(enabledThisSession: boolean): Promise<HardwareAccelerationInfo> {
  const gpuCompositing = await readGpuCompositing()
  const enabled = readHardwareAccelerationEnabled()
  return { enabled, enabledThisSession, gpuInUse: gpuInUseOf(gpuCompositing), gpuCompositing }
}

async function readGpuCompositing(): Promise<string | null> {
  try {
    return (await getShell().app.getGpuInfo()).featureStatus.gpu_compositing ?? null
  } catch (error) {
    log.warn('getGPUFeatureStatus failed:', error)
    return null
  }
}

function gpuInUseOf(gpuCompositing: string | null): GpuInUse {
  if (!gpuCompositing) return 'unknown'
  return gpuCompositing.startsWith('enabled') ? 'gpu' : 'software'
}

function markerPath(): string {
  return join(getUserDataDir(), 'hardware-acceleration-off')
}
