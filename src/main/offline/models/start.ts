import { offlineModels } from '@bridge/namespaces/offline/models'
import * as schemas from '@bridge/schemas/models'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { listModelStates } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import { serve } from '@main/serve'
import { getUserDataDir } from '@main/shell'
import { broadcast } from '@main/window/push'
import { defaultToLocalAi, queueSpeakerModelUpgrade } from './defaults'
import { type ModelDownloadDeps, ModelDownloadService } from './download-service'

export function startModels(needs: Omit<ModelDownloadDeps, 'db' | 'userDataDir' | 'modelsDir'>): ModelDownloadService {
  const db = getDatabase()
  const models = new ModelDownloadService({
    ...needs,
    db,
    userDataDir: getUserDataDir(),
    modelsDir: getSetting('offline_models_dir'),
  })
  // First, so that a page which hears of the new model already reads the new setting.
  models.on('complete', ({ modelId }) => defaultToLocalAi(models, modelId))
  models.on('manifest', (manifest) => {
    runInBackground('[ModelDownloadService] speaker labels model check', () =>
      queueSpeakerModelUpgrade(db, models, manifest),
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
      return listModelStates(db)
    },
    startDownload: { args: [schemas.download], run: (_, { modelId, fresh }) => models.startDownload(modelId, fresh) },
    cancelDownload: { args: [schemas.model], run: (_, { modelId }) => models.cancel(modelId) },
    delete: { args: [schemas.model], run: (_, { modelId }) => models.deleteModel(modelId) },
    getQueue: () => models.getQueue(),
    removeFromQueue: { args: [schemas.model], run: (_, { modelId }) => models.removeFromQueue(modelId) },
  })
  return models
}
