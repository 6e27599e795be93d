import { planned, push, removeListeners } from '../../operations'
import { offlineGpuNvidiaAcceleration } from './gpu-nvidia-acceleration'

const onInstallProgress = push.replace('offline:gpu:install-progress')

export const offlineGpu = {
  probe: planned.request('offline:gpu:probe'),
  cudaSelectability: planned.request('offline:gpu:cuda-selectability'),
  cudaBundleAvailable: planned.request('offline:gpu:cuda-bundle-available'),
  executeAction: planned.request('offline:gpu:execute-action'),
  cancelAction: planned.request('offline:gpu:cancel-action'),
  onInstallProgress,
  offInstallProgress: removeListeners(onInstallProgress),
  nvidiaAcceleration: offlineGpuNvidiaAcceleration,
}
