import { existsSync } from 'node:fs'
import { isRecord, parseJson } from '@shared/json'
import type { DiarizationModelPaths } from '../diarization-provider'

/** Takes the paths or their JSON text. Throws unless both files exist. */
export function readModelPair(models: DiarizationModelPaths | string): DiarizationModelPaths {
  const pair = typeof models === 'string' ? parsePair(models.trim()) : models
  if (!existsSync(pair.segmentation)) throw new Error(`Segmentation model not found: ${pair.segmentation}`)
  if (!existsSync(pair.embedding)) throw new Error(`Embedding model not found: ${pair.embedding}`)
  return pair
}

function parsePair(text: string): DiarizationModelPaths {
  const value = text.startsWith('{') ? parseJson(text) : null
  if (value === undefined) throw new Error('SherpaOnnxDiarizer: diarizationModelPath JSON parse failed')
  if (!isRecord(value) || typeof value.segmentation !== 'string' || typeof value.embedding !== 'string') {
    throw new Error('SherpaOnnxDiarizer requires { segmentation, embedding } paths. Pass the pair as a JSON string.')
  }
  return { segmentation: value.segmentation, embedding: value.embedding }
}
