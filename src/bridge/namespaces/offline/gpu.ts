import type {
  CudaBundlePresence,
  CudaSelectability,
  GpuCapabilityReport,
  GpuSetupAction,
  GpuSetupProgress,
  SetupResult,
} from '@shared/models/gpu'
import { push, removeListeners, request } from '../../operations'
import { offlineGpuNvidiaAcceleration } from './gpu-nvidia-acceleration'

const onInstallProgress = push.replace<[progress: GpuSetupProgress]>('offline:gpu:install-progress')

export const offlineGpu = {
  /** Never rejects: what could not be probed counts as missing. */
  probe: request<() => GpuCapabilityReport>('offline:gpu:probe'),
  cudaSelectability: request<() => CudaSelectability>('offline:gpu:cuda-selectability'),
  cudaBundleAvailable: request<() => CudaBundlePresence>('offline:gpu:cuda-bundle-available'),
  /** Resolves when the action has ended. It ends one that still runs. */
  executeAction: request<(action: GpuSetupAction) => SetupResult>('offline:gpu:execute-action'),
  cancelAction: request<() => { ok: boolean }>('offline:gpu:cancel-action'),
  onInstallProgress,
  offInstallProgress: removeListeners(onInstallProgress),
  nvidiaAcceleration: offlineGpuNvidiaAcceleration,
}
