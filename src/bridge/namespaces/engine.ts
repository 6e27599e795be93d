import type {
  EngineChoice,
  EngineDetails,
  EngineProgress,
  EngineStatus,
  InstalledEngine,
  OpenEngineFolderReply,
} from '@shared/models/engine'
import { planned, push, removeListeners } from '../operations'

const onProgress = push.replace<[progress: EngineProgress]>('engine:progress')
const onComplete = push.additive<[engine: InstalledEngine]>('engine:complete')
const onError = push.additive<[failure: { error: string }]>('engine:error')

export const engine = {
  status: planned.request<() => EngineStatus>('engine:status'),
  /** Rejects with a sentence to show. */
  install: planned.request<(variant?: EngineChoice) => InstalledEngine>('engine:install'),
  /** Returns the program's path. */
  ensureInstalled: planned.request<() => string>('engine:ensure-installed'),
  getVersion: planned.request<() => string>('engine:get-version'),
  openInstallFolder: planned.request<() => OpenEngineFolderReply>('engine:open-install-folder'),
  details: planned.request<() => EngineDetails>('engine:details'),
  onProgress,
  onComplete,
  onError,
  removeAllListeners: removeListeners(onProgress, onComplete, onError),
}
