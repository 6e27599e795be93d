import { planned, push, removeListeners } from '../operations'

const onProgress = push.replace('engine:progress')
const onComplete = push.additive('engine:complete')
const onError = push.additive('engine:error')

export const engine = {
  status: planned.request<() => { installed: boolean }>('engine:status'),
  install: planned.request('engine:install'),
  ensureInstalled: planned.request('engine:ensure-installed'),
  getVersion: planned.request('engine:get-version'),
  openInstallFolder: planned.request('engine:open-install-folder'),
  details: planned.request('engine:details'),
  onProgress,
  onComplete,
  onError,
  removeAllListeners: removeListeners(onProgress, onComplete, onError),
}
