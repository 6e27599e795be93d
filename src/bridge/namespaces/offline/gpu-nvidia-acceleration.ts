import { planned, push } from '../../operations'

export const offlineGpuNvidiaAcceleration = {
  status: planned.request('offline:gpu:nvidia-accel:status'),
  install: planned.request('offline:gpu:nvidia-accel:install'),
  cancel: planned.request('offline:gpu:nvidia-accel:cancel'),
  remove: planned.request('offline:gpu:nvidia-accel:remove'),
  retry: planned.request('offline:gpu:nvidia-accel:retry'),
  onChanged: push.disposer('offline:gpu:nvidia-accel:changed'),
}
