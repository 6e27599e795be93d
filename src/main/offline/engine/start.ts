import { engine } from '@bridge/namespaces/engine'
import { combineStops, type Service } from '@main/lifecycle'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import * as z from 'zod'
import { EngineManager, type EngineManagerDeps } from './manager'
import { sweepOrphanOfflineEngines } from './orphans'
import { getEngineDetails, getEngineStatus, getEngineVersion, openInstallFolder } from './status'

interface EngineService extends Service {
  manager: EngineManager
}

const choice = z.enum(['auto', 'cpu', 'openblas', 'cublas', 'cuda-12.4', 'vulkan'])

export function startEngine(deps: EngineManagerDeps): EngineService {
  const manager = new EngineManager(deps)
  const stopServing = serveEngine(manager)
  return {
    manager,
    async afterStartUp() {
      await Promise.all([sweepOrphanOfflineEngines(), manager.removeLeftovers()])
      await manager.updateEngineIfNeeded()
    },
    stop() {
      stopServing()
      return manager.stop()
    },
  }
}

function serveEngine(manager: EngineManager): () => void {
  const stop = combineStops(
    serve(engine, {
      status: getEngineStatus,
      details: getEngineDetails,
      getVersion: getEngineVersion,
      openInstallFolder,
      install: { args: [choice.optional()], run: (_, variant) => manager.install(variant) },
      ensureInstalled: () => manager.ensureEngineInstalled(),
    }),
    manager.engineEvents.on('progress', (progress) => broadcast(engine.onProgress, progress)),
    manager.engineEvents.on('complete', (installed) => broadcast(engine.onComplete, installed)),
    manager.engineEvents.on('error', (failure) => broadcast(engine.onError, failure)),
  )
  createLogger('engine-ipc').info('whisper-cli engine IPC handlers registered')
  return stop
}
