/*
 * Removes language models that a newer one has replaced, one upgrade at a time. The list of
 * upgrades comes from the state of each model's row, and retire moves the default setting, looks
 * for waiting work and then deletes. A model in use or a failed deletion does not stop the loop.
 */
import { getModelDemand } from '@main/database/models/model-jobs'
import { getModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import { errorCode } from '@shared/errors'
import { type LlmUpgrade, replacedLlmsToRemove } from '@shared/models/llm-upgrades'
import type { ModelDownloadService } from './download-service'

type Models = Pick<ModelDownloadService, 'deleteModel'>

const log = createLogger('llm-upgrade')

/** Deletes the language models whose successors are ready, and returns their ids. What fails waits for the next run. */
export async function retireReplacedLlms(db: Db, models: Models): Promise<string[]> {
  const removed: string[] = []
  for (const upgrade of replacedLlmsToRemove((id) => getModelState(db, id)?.state)) {
    const { from, to } = upgrade
    try {
      if (await retire(db, models, upgrade)) {
        removed.push(from)
        log.info(`removed ${from}: ${to} is downloaded and verified`)
      } else {
        log.info(`${from} is in use; it is removed once it is free`)
      }
    } catch (error) {
      log.warn(`could not remove ${from} yet:`, error)
    }
  }
  return removed
}

async function retire(db: Db, models: Models, { from, to }: LlmUpgrade): Promise<boolean> {
  // The setting moves before the deletion, so it does not name a model that is gone. It stays
  // moved when the old model turns out to be in use.
  if (getSetting('offline_default_ai_model') === `local-${from}`) {
    changeSetting('offline_default_ai_model', `local-${to}`)
    log.info(`summaries default moved from ${from} to ${to}`)
  }
  const filePath = getModelState(db, from)?.file_path
  if (filePath && getModelDemand(db, from, filePath)) return false
  // A model can come into use after the check above, so this refusal also means "not yet". Other
  // errors go to the caller's log.
  return models.deleteModel(from).catch((error: unknown) => {
    if (errorCode(error) === 'MODEL_IN_USE') return false
    throw error
  })
}
