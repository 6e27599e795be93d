/*
 * Puts the runtime of the local language model together and joins it to the rest of the
 * application. The runtime gets readers that look up settings, model paths and hardware when
 * asked, and a function that works out the tuning of a load from the machine and the settings.
 * Events of the slot go on to the settings and the windows, and the served calls read the same
 * slot. After start-up the returned service may warm a model, and when it stops it ends the
 * serving before the runtime.
 */
import { statSync } from 'node:fs'
import { totalmem } from 'node:os'
import { llmRuntime } from '@bridge/namespaces/offline/transcribe'
import * as schemas from '@bridge/schemas/llm-runtime'
import { getDatabase } from '@main/database/connection'
import { getSetting } from '@main/database/settings'
import type { Service } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { getInstalledEngineBackendKind } from '@main/offline/engine/meta'
import type { Hardware } from '@main/offline/hardware/hardware'
import { CudaRuntime } from '@main/offline/llm/gpu/cuda-runtime'
import { probeGpu } from '@main/offline/llm/gpu/runtime-check'
import type { GpuSystem } from '@main/offline/llm/gpu/system'
import { getReadyModelPath, listReadyModels } from '@main/offline/models/ready-models'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { changeSetting } from '@main/settings'
import { broadcast } from '@main/window/push'
import type { Unsubscribe } from '@shared/events'
import {
  readTuningSettings,
  resolveCpuThreads,
  resolveQwen3GpuLayers,
  resolveQwen3UseMmap,
} from '@shared/models/tuning'
import { createLlmRuntime, type LlmRuntime } from './runtime'
import type { LoadTuning, ModelSize } from './service/load-settings'
import { pickModelToWarmAtBoot, warmUp } from './warm-up'

interface Needs {
  activity: LocalTranscriptionActivity
  hardware: Hardware
}

export function startLlmRuntime({ activity, hardware }: Needs): LlmRuntime & Service & { cuda: CudaRuntime } {
  const cuda = new CudaRuntime()
  const runtime = createLlmRuntime({
    readers: {
      // Asked anew at each call, because the answer changes while the runtime lives.
      isLocalTranscriptionActive: () => activity.isLocalTranscriptionActive(),
      getSetting,
      getModelPath: (modelId) => getReadyModelPath(getDatabase(), modelId),
      getFileBytes,
      getTotalVramMb: () => readTotalVramMb(hardware),
      getRamTotalGB: () => totalmem() / 1024 ** 3,
      getInstalledEngineBackendKind,
    },
    resolveTuning: (model) => resolveTuning(hardware, model),
    cuda,
  })
  const { slot } = runtime
  // The stored value outlives a restart: when it is `cpu`, pickModelToWarmAtBoot loads nothing at
  // the next start.
  slot.on('loaded', ({ effectiveBackend }) => changeSetting('qwen3_backend_picked', effectiveBackend))
  slot.on('context-truncation', (warning) => broadcast(llmRuntime.onLlmContextTruncation, warning))
  const stopServing = serveRuntime(runtime, cuda.system)

  return {
    ...runtime,
    cuda,
    afterStartUp: () => maybeWarmLLMAtBoot(runtime),
    async stop() {
      // Comes before the runtime stops, so that no new call reaches a slot that is shutting down.
      stopServing()
      await runtime.stop()
    },
  }
}

/**
 * Only models that are ready on disk are candidates. A failed load comes back from warmUp as a
 * result and not as an error, so it does not disturb the start.
 */
async function maybeWarmLLMAtBoot({ slot, readers }: LlmRuntime): Promise<void> {
  const readyIds = listReadyModels(getDatabase()).map((model) => model.model_id)
  const modelId = pickModelToWarmAtBoot(getSetting, readyIds)
  if (modelId) await warmUp(slot, readers, modelId)
}

function serveRuntime({ slot, readers }: LlmRuntime, system: GpuSystem): Unsubscribe {
  return serve(llmRuntime, {
    llmWarmup: { args: [schemas.model], run: (_, { llmModelId }) => warmUp(slot, readers, llmModelId) },
    llmIsLoaded: {
      args: [schemas.optionalModel],
      run: valueOr({ loaded: false, active: false, modelPath: null, wantedPath: null }, (_, { llmModelId } = {}) => {
        const service = slot.peekGlobalOfflineLLMService()
        const loadedPath = slot.getLoadedModelPath()
        const wantedPath = llmModelId ? readers.getModelPath(llmModelId) : null
        // Without a model id any loaded model counts. With one, the paths must be equal; a model
        // that is not ready has a null path, which can't match because `loadedPath` is not null at
        // that point.
        const loaded = loadedPath !== null && (!llmModelId || loadedPath === wantedPath)
        return { loaded, active: service?.isActive() ?? false, modelPath: service?.modelPath ?? null, wantedPath }
      }),
    },
    async llmGpuProbe() {
      // The device names come from the slot and are empty until it has a snapshot, while the name
      // of the backend comes from the settings and may date from an earlier run.
      const deviceNames = slot.getLatestEffectiveBackend()?.deviceNames ?? []
      return { ok: true, result: await probeGpu(system, readers.getSetting('qwen3_backend_picked') ?? '', deviceNames) }
    },
    llmEffectiveBackend() {
      const snapshot = slot.getLatestEffectiveBackend()
      return snapshot ? { ok: true, snapshot } : { ok: false, code: 'not_loaded' }
    },
    llmLastLoadFailure: () => slot.peekGlobalOfflineLLMService()?.getLastLoadFailure() ?? null,
  })
}

async function resolveTuning(hardware: Hardware, model: ModelSize): Promise<LoadTuning> {
  // Neither reading needs the other, so they run side by side.
  const [machine, vramMb] = await Promise.all([hardware.describeMachine(), readTotalVramMb(hardware)])
  const settings = readTuningSettings(getSetting)
  const threads = resolveCpuThreads(machine, settings)
  // Only the worker can list devices. It keeps the model on the processor when it finds none.
  const layers = resolveQwen3GpuLayers({ ...model, vramMb, gpuDeviceEnumerated: true }, settings)
  const mmap = resolveQwen3UseMmap(settings)
  // Each resolver also tells where its value came from, and the worker is told what was set by
  // hand. A partial count of 20 layers that was worked out becomes a limit; the same 20 chosen by
  // hand does not.
  return {
    gpuLayers:
      layers.kind === 'partial'
        ? { kind: 'partial', layers: layers.layers, isLimit: layers.source !== 'manual' }
        : { kind: layers.kind },
    threadCount: threads.value,
    isThreadCountFixed: threads.source === 'manual',
    physicalCores: machine.physicalCores,
    useMmap: mmap.value,
    mmapChoice: mmap.source === 'manual' ? 'manual' : 'auto',
  }
}

/**
 * Undefined when there is no figure to rely on, which resolveLlmCoResidency takes as not fitting.
 * Without a graphics card, the name and the vendor are passed on as undefined.
 */
async function readTotalVramMb(hardware: Hardware): Promise<number | undefined> {
  const { gpu } = await hardware.detectHardware()
  return hardware.getReliableVramMb({ gpuName: gpu?.name, vendor: gpu?.vendor })
}

/**
 * A file that is gone or can't be read has no size, and the callers then fall back:
 * estimateWhisperVramMb assumes 2200 MB for a model outside its table, and resolveLlmCoResidency
 * reports that the models do not fit.
 */
function getFileBytes(path: string): number | undefined {
  try {
    return statSync(path).size
  } catch {
    return undefined
  }
}
