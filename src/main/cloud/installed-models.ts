import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeWholeFileSync } from '@main/files/whole-file'
import { INSTALLED_MODELS_FILE, type InstalledModels } from '@shared/cloud/local-service'
import { findCloudLocation } from './addresses'

/**
 * Synchronous, so that the service knows of a new model before any page does. A service that this application did not
 * start is told nothing.
 */
export function tellServiceOfModels(models: InstalledModels): void {
  const dataDir = findCloudLocation()?.dataDir
  if (!dataDir) return
  const [path, text] = [join(dataDir, INSTALLED_MODELS_FILE), JSON.stringify(models)]
  if (!existsSync(path) || readFileSync(path, 'utf8') !== text) writeWholeFileSync(path, text)
}
