/*
 * Binds the engine's requests and its three pushes to their channels, so that a page can ask for
 * an install and hear of its progress, completion or failure. The pushes are constants of their
 * own because `removeAllListeners` needs the same three objects that the namespace exposes; a push
 * added later has to be passed there too.
 */
import type {
  EngineChoice,
  EngineDetails,
  EngineProgress,
  EngineStatus,
  InstalledEngine,
  OpenEngineFolderReply,
} from '@shared/models/engine'
import { push, removeListeners, request } from '../operations'

const onProgress = push.replace<[progress: EngineProgress]>('engine:progress')
const onComplete = push.additive<[engine: InstalledEngine]>('engine:complete')
const onError = push.additive<[failure: { error: string }]>('engine:error')

export const engine = {
  status: request<() => EngineStatus>('engine:status'),
  /** Rejects with a sentence to show. */
  install: request<(variant?: EngineChoice) => InstalledEngine>('engine:install'),
  /** Returns the program's path. */
  ensureInstalled: request<() => string>('engine:ensure-installed'),
  getVersion: request<() => string>('engine:get-version'),
  openInstallFolder: request<() => OpenEngineFolderReply>('engine:open-install-folder'),
  details: request<() => EngineDetails>('engine:details'),
  onProgress,
  onComplete,
  onError,
  removeAllListeners: removeListeners(onProgress, onComplete, onError),
}
