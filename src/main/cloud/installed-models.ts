import { join } from 'node:path'
import { writeWholeFile } from '@main/files/whole-file'
import { INSTALLED_MODELS_FILE, type InstalledModels } from '@shared/cloud/local-service'
import { findCloudLocation } from './addresses'

/** Call it before a request that needs a model. A service that this application did not start is told nothing. */
export async function tellServiceOfModels(models: InstalledModels): Promise<void> {
  const dataDir = findCloudLocation()?.dataDir
  if (dataDir) await writeWholeFile(join(dataDir, INSTALLED_MODELS_FILE), JSON.stringify(models))
}
