/*
 * Finds the file of the language model to run, or null if there is none. The file that the
 * application writes into the data folder comes first, and the models source counts only while
 * that file does not exist.
 */
import { existsSync, readFileSync } from 'node:fs'
import { totalmem } from 'node:os'
import { join } from 'node:path'
import { listSourceModels } from '@cloud/areas/downloads/manifest'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'

/**
 * The model that the application named. Run alone: the largest one in `modelsSource` that the memory allows, or else
 * the smallest.
 */
export function findLanguageModel(dataDir: string, modelsSource: string | undefined): string | null {
  const file = join(dataDir, INSTALLED_MODELS_FILE)
  if (!existsSync(file)) return modelsSource ? findInSource(modelsSource) : null
  const installed = parseJson(readFileSync(file, 'utf8'))
  const path = isRecord(installed) && installed.languageModel
  // A named model that is not on the disk gives null. There is no way back to the source from
  // here.
  return isNonEmptyText(path) && existsSync(path) ? path : null
}

function findInSource(modelsSource: string): string | null {
  const models = listSourceModels(modelsSource)
    .filter(({ kind }) => kind === 'llm')
    .sort((a, b) => a.recommended_ram_gb - b.recommended_ram_gb)
  // Sorted by need, the last one that fits is the largest. With models for 4, 8 and 16 GB, a
  // memory of 10 GB gives the one for 8, and 2 GB gives the one for 4. An empty list gives
  // undefined, hence null.
  const model = models.findLast((entry) => entry.recommended_ram_gb * 1e9 <= totalmem()) ?? models[0]
  return model ? join(modelsSource, model.filename) : null
}
