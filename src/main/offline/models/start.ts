/*
 * Starts the download service for offline models and connects it to the settings, the windows and
 * the page. The rows are first brought into line with the disk. Events of the service then change
 * settings or queue a download, and are broadcast to the windows, while requests from the page go
 * to the service's methods. Listeners are attached before the service is returned, so the caller
 * can start work on it at once.
 */
import { offlineModels } from '@bridge/namespaces/offline/models'
import * as schemas from '@bridge/schemas/models'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { getModelState, listModelStates } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { serve } from '@main/serve'
import { changeSetting } from '@main/settings'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import { SPEAKER_SEGMENTATION_MODEL_ID, speakerModelUpgradeTarget } from '@shared/speakers/speaker-models'
import { type ModelDownloadDeps, ModelDownloadService } from './download-service'

const log = createLogger('ModelDownloadService')

export function startModels(deps: ModelDownloadDeps): ModelDownloadService {
  const models = new ModelDownloadService(deps)
  // Now, not after start-up: nothing may read a row that the last run left half done.
  runInBackground('[ModelDownloadService] the sweep', () => {
    // Rows are checked against the models folder before downloads that were cut off are marked.
    models.recheckModelsDir()
    models.reconcileStrandedDownloads()
  })
  // First, so that a page which hears of the new model already reads the new setting.
  models.on('complete', ({ modelId }) => defaultToLocalAi(models, modelId))
  // Each catalogue that arrives triggers the check again; the stored 'done' setting is what tells
  // it that the upgrade has been made.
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
      // Rechecked on each request, so that the rows reflect a drive that has come or gone since
      // the last one.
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

/** Without this, somebody who has downloaded a language model would never get a summary from it. */
function defaultToLocalAi(models: ModelDownloadService, readyModelId: string): void {
  // Without a cached catalogue, or when the model is not in it, there is no entry and the setting
  // stays as it is.
  const entry = models.getCachedManifest()?.models.find(({ id }) => id === readyModelId)
  // A default that has been chosen already is kept, so a second language model does not replace
  // it.
  if (entry?.kind !== 'llm' || getSetting('offline_default_ai_model')) return
  changeSetting('offline_default_ai_model', 'local-qwen3-auto')
}

/** Once, for somebody who set up speaker labels when another embedding model was the default. */
function queueSpeakerModelUpgrade(db: Db, models: ModelDownloadService, manifest: OfflineModelManifest): void {
  const stateOf = (modelId: string) => getModelState(db, modelId)?.state
  // The choice gets plain values and lookups, and leaves the changes to the lines below. No id
  // means that there is nothing to download.
  const id = speakerModelUpgradeTarget({
    segmentationReady: stateOf(SPEAKER_SEGMENTATION_MODEL_ID) === 'ready',
    autoUpgradeDone: getSetting('speaker_embedding_auto_upgrade') === 'done',
    setting: getSetting('speaker_embedding_model'),
    inManifest: (modelId) => manifest.models.some((entry) => entry.id === modelId),
    // Lets the choice take account of a download that is already in progress.
    busy: (modelId) => models.isInProgress(modelId),
    stateOf,
  })
  if (!id) return
  // Stored before the download starts, so the mark stands even when the download fails or is
  // cancelled.
  changeSetting('speaker_embedding_auto_upgrade', 'done')
  log.info(`speaker labels model: downloading the default ${id}`)
  runInBackground('[ModelDownloadService] speaker labels model download', () => models.startDownload(id))
}
