/** Choices that are made for a user who has made none. */
import { runInBackground } from '@main/background'
import { getModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import { DEFAULT_SPEAKER_EMBEDDING_ID, SPEAKER_SEGMENTATION_MODEL_ID } from '@shared/speakers/speaker-models'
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
  const id = DEFAULT_SPEAKER_EMBEDDING_ID
  const isDue =
    getModelState(db, SPEAKER_SEGMENTATION_MODEL_ID)?.state === 'ready' &&
    !getSetting('speaker_embedding_model') &&
    getSetting('speaker_embedding_auto_upgrade') !== 'done' &&
    manifest.models.some((entry) => entry.id === id) &&
    ![models.getActiveModelId(), ...models.getQueue()].includes(id) &&
    (getModelState(db, id)?.state ?? 'not_downloaded') === 'not_downloaded'
  if (!isDue) return
  changeSetting('speaker_embedding_auto_upgrade', 'done')
  log.info(`speaker labels model: downloading the default ${id}`)
  runInBackground('[ModelDownloadService] speaker labels model download', () => models.startDownload(id))
}
