import { availableParallelism, cpus, freemem, totalmem } from 'node:os'
import { offlineHardware } from '@bridge/namespaces/offline/hardware'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { Service } from '@main/lifecycle'
import { serve } from '@main/serve'
import { measureFreeCores } from '@node/free-cores'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { HardwareProfile, PlatformLabel } from '@shared/models/hardware'
import type { Machine } from '@shared/models/tuning'
import { MINUTE } from '@shared/time/durations'
import { hasAcceleratorOf } from './adapters'
import { gpuProbesFor } from './gpu-probes'
import { probePhysicalCores } from './physical-cores'
import { classifyProbeFailure, GPU_PROBE_TIMEOUT_MS, isAppleSilicon, type ProbedSystem, THIS_SYSTEM } from './probe'
import { probeTotalVram, readNvidiaMemory, type VramQuery } from './vram'

type DetectedGpu = Pick<HardwareProfile, 'gpu' | 'gpuDetection'>

const GIB = 1024 ** 3

const log = createLogger('hardware-detection')

/** What this computer has. Nothing is probed before it is asked for, and no method rejects. */
export class Hardware {
  #gpu?: Promise<DetectedGpu>
  #probingAgain?: NodeJS.Timeout
  #physicalCores?: Promise<number | null>
  readonly #vram = new Map<string, Promise<number | undefined>>()
  readonly #reportedFailures = new Set<string>()

  constructor(private readonly system: ProbedSystem = THIS_SYSTEM) {}

  /** The adapter is probed once. Where no probe could run, it is probed again when somebody asks a minute later. */
  async detectHardware(): Promise<HardwareProfile> {
    this.#gpu ??= this.#detectGpu()
    const { gpu, gpuDetection } = await this.#gpu
    if (gpuDetection === 'undetermined') {
      this.#probingAgain ??= setTimeout(() => {
        this.#gpu = this.#probingAgain = undefined
      }, MINUTE).unref()
    }
    const processors = cpus()
    return {
      ramTotalGB: totalmem() / GIB,
      ramFreeGB: freemem() / GIB,
      cpuCores: processors.length,
      cpuModel: processors[0]?.model ?? 'Unknown processor',
      gpu,
      gpuDetection,
      platformLabel: platformLabelOf(this.system),
      hasAccelerator: isAppleSilicon(this.system) || hasAcceleratorOf(gpu),
    }
  }

  /** The card's total memory; probed once for each query. */
  getReliableVramMb(query: VramQuery = {}): Promise<number | undefined> {
    const key = JSON.stringify([query.vendor, query.gpuName])
    const vramMb = this.#vram.get(key) ?? probeTotalVram(this.system, query)
    this.#vram.set(key, vramMb)
    return vramMb
  }

  /** What all programs together leave free. Only NVIDIA cards tell. */
  getFreeVramMbNow(): Promise<number | undefined> {
    return readNvidiaMemory(this.system, 'memory.free')
  }

  detectPhysicalCores(): Promise<number | null> {
    this.#physicalCores ??= probePhysicalCores(this.system)
    return this.#physicalCores
  }

  /**
   * For the resolvers of `@shared/models/tuning`. Counts only the cores that this process may use: with more threads than
   * that, as in a container, the engines take many times as long.
   */
  async describeMachine(): Promise<Machine> {
    const logicalCores = availableParallelism()
    const physicalCores = await this.detectPhysicalCores()
    return { physicalCores: physicalCores ? Math.min(physicalCores, logicalCores) : undefined, logicalCores }
  }

  /** How many cores no program uses at the moment. Takes a tenth of a second. */
  measureFreeCores(): Promise<number> {
    return measureFreeCores()
  }

  getFreeMemoryBytes(): number {
    return freemem()
  }

  async #detectGpu(): Promise<DetectedGpu> {
    const detected = await this.#runGpuProbes()
    const gpu = detected.gpu ?? (isAppleSilicon(this.system) ? { vendor: 'apple', name: 'Apple Silicon' } : null)
    if (gpu && hasAcceleratorOf(gpu) && gpu.vramGB === undefined) {
      const vramMb = await this.getReliableVramMb({ gpuName: gpu.name, vendor: gpu.vendor })
      if (vramMb) gpu.vramGB = vramMb / 1024
    }
    return { ...detected, gpu }
  }

  async #runGpuProbes(): Promise<DetectedGpu> {
    let hasRun = false
    for (const { command, args, parse } of gpuProbesFor(this.system.platform)) {
      try {
        const gpu = parse(await this.system.run(command, args, GPU_PROBE_TIMEOUT_MS))
        if (gpu) return { gpu, gpuDetection: 'detected' }
        hasRun = true
      } catch (error) {
        this.#emitGpuProbeFailureBreadcrumb(command, error)
      }
    }
    return { gpu: null, gpuDetection: hasRun ? 'none' : 'undetermined' }
  }

  #emitGpuProbeFailureBreadcrumb(command: string, error: unknown): void {
    const errorCode = classifyProbeFailure(error)
    const failure = `GPU probe "${command}" failed to run: ${errorCode}`
    if (this.#reportedFailures.has(failure)) return
    this.#reportedFailures.add(failure)
    log.warn(failure)
    addBreadcrumb({
      category: 'hardware_detection',
      level: 'warning',
      message: 'gpu_probe_spawn_failed',
      data: { command, errorCode, errorMessage: errorMessage(error).slice(0, 500) },
    })
  }
}

export function startHardware(): Hardware & Service {
  const hardware = new Hardware()
  return Object.assign(hardware, { stop: serve(offlineHardware, { detect: () => hardware.detectHardware() }) })
}

function platformLabelOf(system: ProbedSystem): PlatformLabel {
  if (system.platform === 'darwin') return isAppleSilicon(system) ? 'mac-arm' : 'mac'
  return system.platform === 'win32' ? 'win' : 'linux'
}
