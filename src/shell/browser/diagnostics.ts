import { readFile } from 'node:fs/promises'
import type { DevToolsSession } from '@node/browser/devtools'
import { runProgram } from '@node/processes/run'
import { SECOND } from '@shared/time/durations'
import type { GpuInfo, ProcessMetrics } from '../api'

const PS_TIMEOUT_MS = 5 * SECOND

type Memory = Omit<ProcessMetrics, 'type' | 'pid'>
export type MemoryReader = (pid: number) => Promise<Memory | null>

interface GpuReport {
  featureStatus?: Record<string, string>
  auxAttributes?: Record<string, unknown>
  devices: { vendorString: string; deviceString: string; driverVendor: string; driverVersion: string }[]
}

export async function readGpuInfo(browser: DevToolsSession): Promise<GpuInfo> {
  const { gpu } = await browser.send<{ gpu: GpuReport }>('SystemInfo.getInfo')
  return {
    featureStatus: gpu.featureStatus ?? {},
    auxAttributes: gpu.auxAttributes ?? {},
    devices: gpu.devices.map((device, index) => ({
      name: device.deviceString || device.vendorString,
      driver: `${device.driverVendor} ${device.driverVersion}`.trim(),
      // The browser lists the device that it draws with first.
      active: index === 0,
    })),
  }
}

/** This process, of the type `main`, and those of the browser. */
export async function readProcessMetrics(
  browser: DevToolsSession,
  readMemory: MemoryReader = process.platform === 'darwin' ? readMemoryOfMac : readMemoryOfLinux,
): Promise<ProcessMetrics[]> {
  const { processInfo } = await browser.send<{ processInfo: { type: string; id: number }[] }>(
    'SystemInfo.getProcessInfo',
  )
  const others = processInfo.map(async ({ type, id }) => ({ type, pid: id, ...(await readMemory(id)) }))
  const own = { type: 'main', pid: process.pid, workingSetBytes: process.memoryUsage.rss() }
  return [{ ...own, ...(await readMemory(process.pid)) }, ...(await Promise.all(others))]
}

/** Linux names the process only on its command line. Returns false when it does not run. */
export async function killAudioService(browser: DevToolsSession): Promise<boolean> {
  const { processInfo } = await browser.send<{ processInfo: { id: number }[] }>('SystemInfo.getProcessInfo')
  for (const { id } of processInfo) {
    const command = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')
    if (command.includes('audio.mojom.AudioService')) return process.kill(id, 'SIGKILL')
  }
  return false
}

async function readMemoryOfLinux(pid: number): Promise<Memory | null> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8').catch(() => null)
  if (!status) return null
  const bytes = (field: string) => {
    const kibibytes = status.match(new RegExp(`^${field}:\\s*(\\d+)`, 'm'))?.[1]
    return kibibytes ? Number(kibibytes) * 1024 : undefined
  }
  return { workingSetBytes: bytes('VmRSS'), peakWorkingSetBytes: bytes('VmHWM'), privateBytes: bytes('RssAnon') }
}

async function readMemoryOfMac(pid: number): Promise<Memory | null> {
  const { stdout } = await runProgram('ps', ['-o', 'rss=', '-p', `${pid}`], { timeoutMs: PS_TIMEOUT_MS })
  return { workingSetBytes: Number(stdout) * 1024 || undefined }
}
