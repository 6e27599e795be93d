import { offlineModels } from '@bridge/namespaces/offline/models'
import * as schemas from '@bridge/schemas/models'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { listModelStates } from '@main/database/models/model-states'
import { serve } from '@main/serve'
import { broadcast } from '@main/window/push'
import { defaultToLocalAi, queueSpeakerModelUpgrade } from './defaults'
import { type ModelDownloadDeps, ModelDownloadService } from './download-service'

export function startModels(deps: ModelDownloadDeps): ModelDownloadService {
  const models = new ModelDownloadService(deps)
  // Now, not after start-up: nothing may read a row that the last run left half done.
  runInBackground('[ModelDownloadService] the sweep', () => {
    models.recheckModelsDir()
    models.reconcileStrandedDownloads()
  })
  // First, so that a page which hears of the new model already reads the new setting.
  models.on('complete', ({ modelId }) => defaultToLocalAi(models, modelId))
  models.on('manifest', (manifest) => {
    runInBackground('[ModelDownloadService] speaker labels model check', () =>
      queueSpeakerModelUpgrade(getDatabase(), models, manifest),
    )
  })

  models.on('progress', (progress) => broadcast(offlineModels.onProgress, progress))
  models.on('complete', (model) => broadcast(offlineModels.onComplete, model))
  models.on('error', (failure) => broadcast(offlineModels.onError, failure))
  models.on('cancelled', (model) => broadcast(offlineModels.onCancelled, model))
  models.on('queue-updated', (downloads) => broadcast(offlineModels.onQueueUpdated, downloads))

  serve(offlineModels, {
    refreshManifest: () => models.refreshManifest(),
    listStates() {
      models.recheckModelsDir()
      return listModelStates(getDatabase())
    },
    startDownload: { args: [schemas.download], run: (_, { modelId, fresh }) => models.startDownload(modelId, fresh) },
    cancelDownload: { args: [schemas.model], run: (_, { modelId }) => models.cancel(modelId) },
    delete: { args: [schemas.model], run: (_, { modelId }) => models.deleteModel(modelId) },
    getQueue: () => models.getQueue(),
    removeFromQueue: { args: [schemas.model], run: (_, { modelId }) => models.removeFromQueue(modelId) },
  })
  return models
}
