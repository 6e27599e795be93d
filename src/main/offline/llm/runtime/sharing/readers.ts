import type { EngineBackendKind } from '@shared/models/engine'
import type { SettingKey } from '@shared/settings'

/** What the placement rules read from this computer. Any of them may throw. */
export interface PlacementReaders {
  isLocalTranscriptionActive(): boolean
  getSetting(key: SettingKey): string | null
  /** The file of a model that is ready. */
  getModelPath(modelId: string): string | null
  /** The file of the model that a worker holds in memory. */
  getLoadedModelPath(): string | null
  getFileBytes(path: string): number | undefined
  getTotalVramMb(): Promise<number | undefined>
  getRamTotalGB(): number
  getInstalledEngineBackendKind(): EngineBackendKind
}

export function isGpuOffloadEnabled(readers: Pick<PlacementReaders, 'getSetting'>): boolean {
  return (readers.getSetting('qwen3_gpu_offload') || 'true') === 'true'
}
