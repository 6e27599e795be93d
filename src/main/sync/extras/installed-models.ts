/** The cloud service on this computer works with the application's engines and models. */
import { runInBackground } from '@main/background'
import { onCloudLocated } from '@main/cloud/addresses'
import { tellServiceOfModels } from '@main/cloud/installed-models'
import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { combineStops, type Stop } from '@main/lifecycle'
import { getServerBinaryPath } from '@main/offline/engine/paths'
import { listReadyLlms, pickLocalChaptersModel } from '@main/offline/enrich/model-choice'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { getReadyModelPath, listReadyModels } from '@main/offline/models/ready-models'
import { speakerEmbeddingRow } from '@main/offline/speakers/model-paths'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { getBinaryPath } from '@main/ytdlp/manager'
import type { InstalledModels } from '@shared/cloud/local-service'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { isLanguageWhisperModelId } from '@shared/models/speech-models'
import { SPEAKER_SEGMENTATION_MODEL_ID } from '@shared/speakers/speaker-models'

/** Pages reach the service without passing here, so it is told of every change as it happens. */
export function startInstalledModels({ models }: { models: Pick<ModelDownloadService, 'on'> }): Stop {
  // Looks everything up anew on each call, so an event needs to carry no details of what has
  // changed.
  const tell = () =>
    runInBackground('[Cloud] naming the installed models', () => tellServiceOfModels(describeModels(getDatabase())))
  // Once now, for the models that are already here. The listeners below cover a service that is
  // located later and models that come, go or are checked.
  tell()
  return combineStops(
    onCloudLocated(tell),
    models.on('complete', tell),
    models.on('queue-updated', tell),
    models.on('files-checked', tell),
  )
}

/**
 * Gives the paths of what is ready now. A model that is not ready is left out or null, so the
 * result holds only for this moment.
 */
export function describeModels(db: Db): InstalledModels {
  const languageModelId = pickLocalChaptersModel(db)
  // Whisper models made for one language are left out, as the service gets a single speech model
  // for all recordings.
  const isGeneralWhisper = (id: string) => id.startsWith('whisper-') && !isLanguageWhisperModelId(id)
  // The two speaker models are of use only as a pair: if either is missing, `speakerModels` is
  // null.
  const segmentation = getReadyModelPath(db, SPEAKER_SEGMENTATION_MODEL_ID)
  const embedding = speakerEmbeddingRow(db)?.file_path
  // Both lists are read from their end. If the ready language models are a, b and c and b is the
  // chosen one, the others are named as c, a. One without a path is dropped.
  return {
    languageModel: languageModelId && getReadyModelPath(db, languageModelId),
    otherLanguageModels: listReadyLlms(db)
      .toReversed()
      .flatMap((id) => (id === languageModelId ? [] : (getReadyModelPath(db, id) ?? []))),
    speechModel: listReadyModels(db).findLast(({ model_id }) => isGeneralWhisper(model_id))?.file_path ?? null,
    whisperServer: getServerBinaryPath(),
    speakerModels: segmentation && embedding ? { segmentation, embedding } : null,
    voiceModel: getReadyModelPath(db, VOICEPRINT_MODEL_ID),
    ffmpeg: resolveFfmpegPath(),
    // It may be installed later, which the service then sees.
    linkDownloader: getBinaryPath(),
  }
}
