import { clusteringThresholdForEmbeddingModel } from '@shared/speakers/speaker-models'
import type { DiarizationConfig } from 'sherpa-onnx-node'
import type { DiarizationModelPaths } from '../diarization-provider'

const THREADS = 2

/** With a count, the engine makes exactly that many clusters, whatever the threshold. */
export function diarizationConfig(models: DiarizationModelPaths, numSpeakers?: number | null): DiarizationConfig {
  const threshold = clusteringThresholdForEmbeddingModel(models.embedding)
  return {
    segmentation: { pyannote: { model: models.segmentation }, numThreads: THREADS },
    embedding: embeddingConfig(models.embedding),
    clustering: numSpeakers ? { threshold, numClusters: numSpeakers } : { threshold },
    minDurationOn: 0.3,
    minDurationOff: 0.5,
  }
}

export function embeddingConfig(model: string): DiarizationConfig['embedding'] {
  return { model, numThreads: THREADS }
}
