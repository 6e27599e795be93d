import type { ServiceEnvironment } from './service/offline-llm-service'
import { LlmServiceSlot } from './service/slot'
import { GpuArbiter } from './sharing/gpu-arbiter'
import type { PlacementReaders } from './sharing/readers'

/** What later areas get of the language model. */
export interface LlmRuntime {
  slot: LlmServiceSlot
  arbiter: GpuArbiter
  /** The first argument of the rules in `sharing/`. */
  readers: PlacementReaders
  stop(): Promise<void>
}

interface Surroundings extends Pick<ServiceEnvironment, 'resolveTuning' | 'cuda'> {
  readers: Omit<PlacementReaders, 'getLoadedModelPath'>
}

export function createLlmRuntime(surroundings: Surroundings): LlmRuntime {
  const arbiter = new GpuArbiter()
  const readers: PlacementReaders = { ...surroundings.readers, getLoadedModelPath: () => slot.getLoadedModelPath() }
  const slot = new LlmServiceSlot({ ...surroundings, readers, arbiter })
  return { slot, arbiter, readers, stop: () => slot.close() }
}
