/** Speaker labels need two models: the one for segmentation, and one of several for voice embeddings. */

export const SPEAKER_SEGMENTATION_MODEL_ID = 'pyannote-segmentation-3.0'
export const DEFAULT_SPEAKER_EMBEDDING_ID = 'nemo-titanet-small-en'
/** What was installed before there was a choice. */
export const LEGACY_SPEAKER_EMBEDDING_ID = 'nemo-speakernet-en'

export const SPEAKER_EMBEDDING_SETTING_KEY = 'speaker_embedding_model'
/** The default of sherpa-onnx. */
export const FALLBACK_CLUSTERING_THRESHOLD = 0.5

/**
 * A higher threshold joins more voices. No maker publishes one. 0.58 is measured: from 0.56 on, no voice is split, and
 * from 0.6 on, a voice that says little joins another. The others are what users of sherpa-onnx report.
 */
export const SPEAKER_EMBEDDING_MODELS: readonly { id: string; clusteringThreshold: number }[] = [
  { id: DEFAULT_SPEAKER_EMBEDDING_ID, clusteringThreshold: 0.9 },
  { id: '3dspeaker-campplus-zh-en', clusteringThreshold: 0.58 },
  { id: LEGACY_SPEAKER_EMBEDDING_ID, clusteringThreshold: FALLBACK_CLUSTERING_THRESHOLD },
]

/** The stored value of `speaker_embedding_model`. */
type Setting = string | null | undefined
type ModelTest = (modelId: string) => boolean

export function chosenSpeakerEmbeddingId(setting: Setting): string {
  return findModel(setting)?.id ?? DEFAULT_SPEAKER_EMBEDDING_ID
}

/** The ids to try, in order. The person's choice goes before a requested id, which a page may have only guessed. */
export function speakerEmbeddingPreference(setting: Setting, requestedId?: string | null): string[] {
  const chosen = chosenSpeakerEmbeddingId(setting)
  const requested = findModel(requestedId)?.id ?? chosen
  return [...new Set([chosen, requested, ...SPEAKER_EMBEDDING_MODELS.map(({ id }) => id)])]
}

export function resolveSpeakerEmbeddingId(setting: Setting, isReady: ModelTest): string | null {
  return speakerEmbeddingPreference(setting).find((id) => isReady(id)) ?? null
}

/** The ids to pass along with a transcription, each only when it is ready. */
export function readySpeakerPair(
  isReady: ModelTest,
  setting?: Setting,
): { diarizationModelId?: string; embeddingModelId?: string } {
  const embeddingModelId = resolveSpeakerEmbeddingId(setting, isReady)
  return {
    ...(isReady(SPEAKER_SEGMENTATION_MODEL_ID) && { diarizationModelId: SPEAKER_SEGMENTATION_MODEL_ID }),
    ...(embeddingModelId && { embeddingModelId }),
  }
}

/** The two models to install for speaker labels. */
export function speakerBundleIds({
  setting,
  isReady,
  inManifest = () => true,
}: {
  setting?: Setting
  isReady: ModelTest
  inManifest?: ModelTest
}): [segmentationId: string, embeddingId: string] {
  const ready = resolveSpeakerEmbeddingId(setting, (id) => inManifest(id) && isReady(id))
  const chosen = chosenSpeakerEmbeddingId(setting)
  return [SPEAKER_SEGMENTATION_MODEL_ID, ready ?? (inManifest(chosen) ? chosen : LEGACY_SPEAKER_EMBEDDING_ID)]
}

export function inSpeakerBundle(modelId: string, bundleIds: readonly string[]): boolean {
  return bundleIds.includes(modelId)
}

/** The model to download once in the background for someone who set up speaker labels before there was a choice. */
export function speakerModelUpgradeTarget(facts: {
  segmentationReady: boolean
  autoUpgradeDone: boolean
  setting: Setting
  inManifest: ModelTest
  busy: ModelTest
  stateOf: (modelId: string) => string | null | undefined
}): string | null {
  const id = DEFAULT_SPEAKER_EMBEDDING_ID
  if (!facts.segmentationReady || facts.autoUpgradeDone || facts.setting) return null
  if (!facts.inManifest(id) || facts.busy(id)) return null
  return (facts.stateOf(id) ?? 'not_downloaded') === 'not_downloaded' ? id : null
}

function clusteringThresholdForEmbedding(modelId: string | undefined): number {
  return findModel(modelId)?.clusteringThreshold ?? FALLBACK_CLUSTERING_THRESHOLD
}

/** A model's file is named after its id. */
export function clusteringThresholdForEmbeddingModel(modelPath: string): number {
  return clusteringThresholdForEmbedding(/([^/\\]+)\.onnx$/.exec(modelPath)?.[1])
}

function findModel(modelId: string | null | undefined) {
  return SPEAKER_EMBEDDING_MODELS.find(({ id }) => id === modelId)
}
