/** What concerns both the model files and the engines that hold them. */
import { offline } from '@bridge/namespaces/offline'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { getModelDemand, hasRunningJob } from '@main/database/models/model-jobs'
import { getLastHealthCheckOk } from '@main/database/sync/offline-state'
import { combineStops, type Service } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { getInstalledEngineBackendKind } from '@main/offline/engine/meta'
import { computeFastModeDefault } from '@main/offline/hardware/fast-mode-default'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { readFreeBytes } from '@main/offline/models/folder'
import { retireReplacedLlms } from '@main/offline/models/retire'
import { serve } from '@main/serve'
import { localWorkBlocker, releaseLoadedLlm } from './local-work'
import { ModelsFolderController } from './models-folder/controller'
import { recordModelsFolderEvent } from './models-folder/events'
import { serveModelsFolder } from './models-folder/serve'

interface SetupNeeds {
  activity: LocalTranscriptionActivity
  models: ModelDownloadService
  llm: Pick<LlmRuntime, 'slot'>
}

export function startSetup(needs: SetupNeeds): Service {
  const { models, llm } = needs
  const folder = createFolderController(needs)
  models.setReleaseModel(
    async (modelId, path) =>
      getModelDemand(getDatabase(), modelId, path) !== 'running' && releaseLoadedLlm(getDatabase(), llm.slot, [path]),
  )
  const recordAvailability = (isAvailable: boolean) =>
    recordModelsFolderEvent(
      getDatabase(),
      isAvailable ? 'folder_available' : 'folder_unavailable',
      isAvailable ? 'info' : 'warning',
    )
  const retire = () =>
    runInBackground('[llm-upgrade] reading the model rows', () => retireReplacedLlms(getDatabase(), models))

  const stopListening = combineStops(
    serveModelsFolder(folder),
    serve(offline, {
      fastModeDefault: () => computeFastModeDefault(getInstalledEngineBackendKind() === 'gpu'),
      readState: () => ({ lastHealthCheckOkAt: getLastHealthCheckOk(getDatabase()) }),
    }),
    models.on('folder-availability', recordAvailability),
    models.on('complete', retire),
  )
  return {
    afterStartUp() {
      if (!models.isModelsDirAvailable()) recordAvailability(false)
      retire()
      return folder.removeLeftovers()
    },
    stop() {
      stopListening()
      return folder.stop()
    },
  }
}

function createFolderController({ activity, models, llm }: SetupNeeds): ModelsFolderController {
  const releaseLoaded = (paths: string[]) => releaseLoadedLlm(getDatabase(), llm.slot, paths)
  return new ModelsFolderController({
    models,
    readFreeBytes,
    releaseLoaded,
    // A job that began during the move may open the old path again for its next pass.
    releaseFile: async (path) =>
      !activity.isLocalTranscriptionActive() && !hasRunningJob(getDatabase()) && releaseLoaded([path]),
    getBlocker: () =>
      localWorkBlocker(getDatabase(), {
        isDownloading: models.getActiveModelId() !== null,
        isTranscribing: activity.isLocalTranscriptionActive(),
      }),
  })
}
