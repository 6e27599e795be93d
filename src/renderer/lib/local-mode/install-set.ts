import { desktop } from '@renderer/lib/desktop'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { errorMessage } from '@shared/errors'
import { installEngine } from './engine'
import { localModeWords } from './words'

/** Stands for the speech engine in a list of ids to install. */
export const SMART_PICKS_ENGINE_ID = 'speech-engine'

/** Installs the engine if it is among the ids, then queues all downloads at once. Never rejects. */
export async function installSet(ids: readonly string[]): Promise<void> {
  if (ids.includes(SMART_PICKS_ENGINE_ID)) await installEngine().catch(reportEngineFailure)
  for (const modelId of ids.filter((id) => id !== SMART_PICKS_ENGINE_ID)) {
    // A failure shows in the model's row. Without `fresh`, a download that was cut continues where it stopped.
    desktop.offline.models
      .startDownload({ modelId })
      .catch((error) => console.warn('[SmartPicks] download did not start:', modelId, error))
  }
}

function reportEngineFailure(failure: unknown): void {
  const error = errorMessage(failure)
  const message = 'Smart picks engine install rejected'
  addBreadcrumb({ category: 'offline-engine', level: 'warning', message, data: { error } })
  notify('error', getT(localModeWords).t('localModelsEngineFailed'), { body: error })
}
