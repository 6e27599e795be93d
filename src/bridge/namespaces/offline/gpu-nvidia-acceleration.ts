import type { NvidiaAccelerationStatus } from '@shared/models/gpu'
import { push, request } from '../../operations'

/** Every call but `cancel` returns the new status, and none fails: what went wrong stands in it. */
export const offlineGpuNvidiaAcceleration = {
  /** `refresh` asks the download host again. */
  status: request<(options?: { refresh?: boolean }) => NvidiaAccelerationStatus>('offline:gpu:nvidia-accel:status'),
  /** Resolves when the install has ended. */
  install: request<() => NvidiaAccelerationStatus>('offline:gpu:nvidia-accel:install'),
  /** False when nothing was being installed. */
  cancel: request<() => boolean>('offline:gpu:nvidia-accel:cancel'),
  remove: request<() => NvidiaAccelerationStatus>('offline:gpu:nvidia-accel:remove'),
  /** Forgets that CUDA did not start, so that the next load tries it again. */
  retry: request<() => NvidiaAccelerationStatus>('offline:gpu:nvidia-accel:retry'),
  onChanged: push.disposer<[status: NvidiaAccelerationStatus]>('offline:gpu:nvidia-accel:changed'),
}
