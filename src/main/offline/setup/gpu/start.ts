/*
 * Connects the GPU requests of the windows to the probes and to the setup actions. startGpuSetup
 * first extends PATH, then creates one NvidiaAcceleration and one GpuSetup that uses it, and
 * returns a single function that stops all of it. GpuSetup.execute broadcasts progress while an
 * action runs and hands the final result to the caller. Its abort controller is the shared state
 * that lets a newer action or a cancel request end the current one.
 */
import { offlineGpu } from '@bridge/namespaces/offline/gpu'
import * as schemas from '@bridge/schemas/gpu'
import { combineStops } from '@main/lifecycle'
import type { Hardware } from '@main/offline/hardware/hardware'
import { runBindingProbe } from '@main/offline/llm/gpu/backend-probe'
import { probeGpuCapabilities } from '@main/offline/llm/gpu/capabilities'
import { probeCudaSelectability } from '@main/offline/llm/gpu/selectability'
import { probeCudaBundlePresence } from '@main/offline/llm/gpu/system'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { GpuSetupAction, SetupResult } from '@shared/models/gpu'
import { SECOND } from '@shared/time/durations'
import { type ActionRun, type GpuSetupNeeds, runAction } from './actions'
import { autoSetup } from './auto-setup'
import { NvidiaAcceleration } from './nvidia-acceleration'
import { registerVulkanRuntimeOnPath } from './vulkan-runtime'

/**
 * NvidiaAcceleration is left out because startGpuSetup creates it. The slot has to satisfy both
 * GpuSetup and NvidiaAcceleration, hence the intersection.
 */
type Needs = Omit<GpuSetupNeeds, 'nvidia' | 'slot' | 'hardware'> & {
  hardware: Hardware
  slot: GpuSetupNeeds['slot'] & ConstructorParameters<typeof NvidiaAcceleration>[0]['slot']
}

/** The page waits ten seconds for the whole report. */
const LISTING_TIMEOUT_MS = 6 * SECOND

const log = createLogger('gpu-setup')

export function startGpuSetup(needs: Needs): Unsubscribe {
  const { cuda, hardware } = needs
  // The programs that are started from now on look there for the loader.
  registerVulkanRuntimeOnPath(cuda.system.platform)
  // The same instance serves its own requests and is handed to GpuSetup, so both routes share one
  // installer and one progress.
  const nvidia = new NvidiaAcceleration(needs)
  const setup = new GpuSetup({ ...needs, nvidia })
  // Evaluated for each probe, because a bundle can be installed or removed while the app runs. A
  // downloaded bundle takes precedence over an included one.
  function findCudaBuild() {
    if (cuda.getInstalledBundle()) return 'downloaded'
    return probeCudaBundlePresence(cuda.system).bundlePresent ? 'included' : null
  }
  return combineStops(
    nvidia.serve(),
    serve(offlineGpu, {
      probe: () =>
        probeGpuCapabilities({ system: cuda.system, hardware, cudaBuild: findCudaBuild(), listVulkanDevices }),
      cudaSelectability: () => probeCudaSelectability(cuda.system, cuda.getInstalledBundle() !== null),
      cudaBundleAvailable: () => probeCudaBundlePresence(cuda.system),
      executeAction: { args: [schemas.setupAction], run: (_, action) => setup.execute(action) },
      cancelAction: () => ({ ok: setup.cancel() }),
    }),
    () => void setup.cancel(),
  )
}

async function listVulkanDevices(): Promise<string[]> {
  // Six seconds for this listing leave four of the page's ten for the rest of the report.
  const { deviceNames } = await runBindingProbe({ backend: 'vulkan' }, { timeoutMs: LISTING_TIMEOUT_MS })
  return deviceNames
}

/** Runs one action at a time: a new one ends the one before. */
export class GpuSetup {
  #running: AbortController | null = null

  constructor(private readonly needs: GpuSetupNeeds) {}

  async execute(action: GpuSetupAction): Promise<SetupResult> {
    // This only signals the earlier action and does not wait for it, so the two can overlap while
    // the earlier one winds down.
    this.cancel()
    const controller = new AbortController()
    this.#running = controller
    const run: ActionRun = {
      signal: controller.signal,
      report: (progress) => broadcast(offlineGpu.onInstallProgress, { actionKind: action.kind, ...progress }),
    }
    try {
      run.report({ phase: 'started' })
      const result =
        action.kind === 'auto-setup' ? await autoSetup(this.needs, run) : await runAction(action, this.needs, run)
      run.report({ phase: result.ok ? 'completed' : 'failed', code: result.code, message: result.message })
      return result
    } catch (error) {
      // A thrown error becomes an ordinary failed result, so the caller has one shape to handle.
      log.error(`${action.kind} failed:`, error)
      const message = `IPC layer caught unexpected error: ${errorMessage(error)}`
      return { ok: false, code: 'internal_error', message }
    } finally {
      // If action B replaced action A, A reaches this point while #running holds B's controller.
      // Clearing it unconditionally would make B impossible to cancel.
      if (this.#running === controller) this.#running = null
    }
  }

  /** Returns false when nothing runs. */
  cancel(): boolean {
    // The field is not cleared here but when the action has ended, so a second cancel in the
    // meantime also returns true.
    this.#running?.abort()
    return this.#running !== null
  }
}
