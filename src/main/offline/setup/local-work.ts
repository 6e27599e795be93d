/** Whether work on this computer stands in the way of moving or deleting model files. */
import { hasRunningJob } from '@main/database/models/model-jobs'
import type { Db } from '@main/database/statements'
import type { LlmServiceSlot } from '@main/offline/llm/runtime/service/slot'
import { isSamePath } from '@main/offline/models/folder'
import { createLogger } from '@node/log'

const log = createLogger('models-folder')

export function localWorkBlocker(
  db: Db,
  work: { isDownloading: boolean; isTranscribing: boolean },
): 'downloading' | 'working' | null {
  if (work.isDownloading) return 'downloading'
  return work.isTranscribing || hasRunningJob(db) ? 'working' : null
}

/** Returns true when no language model holds one of `paths` any more. A busy one is left alone. */
export async function releaseLoadedLlm(db: Db, slot: LlmServiceSlot, paths: string[]): Promise<boolean> {
  try {
    const heldPath = slot.peekGlobalOfflineLLMService()?.modelPath
    if (!heldPath || !paths.some((path) => isSamePath(path, heldPath))) return true
    if (hasRunningJob(db)) return false
    await slot.disposeLLMCacheForPath(heldPath)
    return true
  } catch (error) {
    log.warn('could not release the loaded model:', error)
    return false
  }
}
