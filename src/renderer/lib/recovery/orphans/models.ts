/*
 * Chooses the models for transcribing a file on this computer from the settings and from the
 * models that are ready.
 */
import { desktop } from '@renderer/lib/desktop'
import { mayBeTranscriptionModel, resolveFileSttModel } from '@shared/models/speech-models'
import { readySpeakerPair, SPEAKER_EMBEDDING_SETTING_KEY } from '@shared/speakers/speaker-models'

export interface LocalRecoverModels {
  sttModelId: string | null
  diarizationModelId?: string
  embeddingModelId?: string
}

/** The models of a file's transcription. A model for one language serves when there is no other. */
export async function resolveLocalRecoverModels(): Promise<LocalRecoverModels> {
  // Neither failure rejects. Without settings no preference counts, and without the list no model
  // is ready.
  const [settings, states] = await Promise.all([
    desktop.settings.getAll().catch(() => null),
    desktop.offline.models.listStates().catch(() => []),
  ])
  const readyIds = states.filter(({ state }) => state === 'ready').map((row) => row.model_id)
  const forFiles = resolveFileSttModel({
    batchSttModelId: settings?.offline_default_stt_model,
    liveSttModelId: settings?.offline_meeting_stt_model,
    readyIds,
  })
  const pair = readySpeakerPair((id) => readyIds.includes(id), settings?.[SPEAKER_EMBEDDING_SETTING_KEY])
  // Null means that no model was found. The speaker models are given as a pair or left out
  // together, so a caller never gets just one of them.
  return {
    sttModelId: forFiles ?? readyIds.find(mayBeTranscriptionModel) ?? null,
    ...(pair.diarizationModelId && pair.embeddingModelId && pair),
  }
}
