/** From the id of a live model to its files. */
import { existsSync } from 'node:fs'
import type { LiveStartCode } from '@bridge/namespaces/offline/streaming'
import { getModelState, markModelFailed } from '@main/database/models/model-states'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import { MODEL_FILE_MISSING_ERROR_TEXT } from '@shared/models/model-state'
import { STREAMING_ASR_PARTS, type StreamingAsrPart, streamingAsrPartId } from '@shared/models/speech-models'
import { type IpcFailure, refusal } from '@shared/results'

const log = createLogger('offline:streaming:start')

type Resolved<Files> = ({ ok: true } & Files) | IpcFailure<LiveStartCode>

export function resolveWhisperModelPath(db: Db, modelId: string): Resolved<{ modelPath: string }> {
  const modelPath = readyFileOf(db, modelId)
  if (!modelPath) return refusal('MODEL_NOT_READY', `model ${modelId} is not ready on disk`)
  if (existsSync(modelPath)) return { ok: true, modelPath }
  markMissing(db, modelId, modelPath)
  return refusal('MODEL_MISSING', `model ${modelId} is missing on disk`)
}

export function resolveStreamingModelPaths(
  db: Db,
  modelId: string,
): Resolved<{ modelPaths: Record<StreamingAsrPart, string> }> {
  const modelPaths = { encoder: '', decoder: '', joiner: '', tokens: '' }
  for (const part of STREAMING_ASR_PARTS) {
    const partId = streamingAsrPartId(modelId, part)
    const path = readyFileOf(db, partId)
    if (!path) return refusal('MODEL_NOT_READY', `model ${modelId} is not ready on disk (${part} missing)`)
    if (!existsSync(path)) {
      markMissing(db, partId, path)
      return refusal('MODEL_MISSING', `model ${modelId} is missing on disk (${part})`)
    }
    modelPaths[part] = path
  }
  return { ok: true, modelPaths }
}

function readyFileOf(db: Db, modelId: string): string | null {
  const row = getModelState(db, modelId)
  return row?.state === 'ready' ? row.file_path : null
}

/** So that the start screen and Settings offer the download again. */
function markMissing(db: Db, partId: string, path: string): void {
  log.warn(`${partId} is ready in the database but missing on disk: ${path}`)
  try {
    markModelFailed(db, partId, MODEL_FILE_MISSING_ERROR_TEXT)
  } catch (error) {
    log.warn('could not mark the missing model failed:', error)
  }
}
