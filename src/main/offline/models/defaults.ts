/** Choices that are made for a user who has made none. */
import { runInBackground } from '@main/background'
import { getModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import { SPEAKER_SEGMENTATION_MODEL_ID, speakerModelUpgradeTarget } from '@shared/speakers/speaker-models'
import type { ModelDownloadService } from './download-service'

const log = createLogger('ModelDownloadService')

/** Without this, somebody who has downloaded a language model would never get a summary from it. */
export function defaultToLocalAi(models: ModelDownloadService, readyModelId: string): void {
  const entry = models.getCachedManifest()?.models.find(({ id }) => id === readyModelId)
  if (entry?.kind !== 'llm' || getSetting('offline_default_ai_model')) return
  changeSetting('offline_default_ai_model', 'local-qwen3-auto')
}

/** Once, for somebody who set up speaker labels when another embedding model was the default. */
export function queueSpeakerModelUpgrade(db: Db, models: ModelDownloadService, manifest: OfflineModelManifest): void {
  const stateOf = (modelId: string) => getModelState(db, modelId)?.state
  const id = speakerModelUpgradeTarget({
    segmentationReady: stateOf(SPEAKER_SEGMENTATION_MODEL_ID) === 'ready',
    autoUpgradeDone: getSetting('speaker_embedding_auto_upgrade') === 'done',
    setting: getSetting('speaker_embedding_model'),
    inManifest: (modelId) => manifest.models.some((entry) => entry.id === modelId),
    busy: (modelId) => [models.getActiveModelId(), ...models.getQueue()].includes(modelId),
    stateOf,
  })
  if (!id) return
  changeSetting('speaker_embedding_auto_upgrade', 'done')
  log.info(`speaker labels model: downloading the default ${id}`)
  runInBackground('[ModelDownloadService] speaker labels model download', () => models.startDownload(id))
}
