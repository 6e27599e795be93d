/*
 * Builds the translated rows of a model picker from two queries, one for cloud models and one for
 * this computer. Both query functions turn failures into ordinary values: the cloud one into
 * FALLBACK_MODELS, the local one into an empty list. The hook merges the two results, then
 * translates the rows on each render.
 */
import { APIError } from '@renderer/lib/cloud/api-error'
import { logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { readReadyLlmIds } from '@renderer/lib/local-mode/language-models'
import { useQuery } from '@tanstack/react-query'
import { buildModelList, FALLBACK_MODELS, type ModelOption, mergeWithLocal, ON_DEVICE_ROW } from './model-list'
import { getAiProviders } from './provider-requests'
import { modelWords } from './words'

/**
 * The service is asked once for each page and user. This computer is asked by each new picker: a download may have ended.
 * A `picked` on-device model stays in the list when it was removed, or nobody could pick another.
 */
export function useAvailableModels(picked?: string): ModelOption[] {
  const { t } = useT(modelWords)
  const cloud = useQuery({
    queryKey: ['ai-models', 'cloud'],
    queryFn: fetchCloudModels,
    staleTime: Infinity,
    gcTime: Infinity,
  })
  const local = useQuery({ queryKey: ['ai-models', 'local'], queryFn: probeLocalLlmOptions, staleTime: 0 })
  // A picked on-device model gets its row without waiting for the probe. Otherwise there is no
  // local row until the probe has found a ready model.
  const localRows = isLocalAiModel(picked) ? [ON_DEVICE_ROW] : (local.data ?? [])
  return mergeWithLocal(cloud.data ?? FALLBACK_MODELS, localRows).map((row) => ({
    ...row,
    label: row.labelKey ? t(row.labelKey) : row.label,
    description: row.descriptionKey ? t(row.descriptionKey) : row.description,
    group: row.groupKey ? t(row.groupKey) : row.group,
  }))
}

async function probeLocalLlmOptions(): Promise<ModelOption[]> {
  // After a logged failure readyIds is undefined, which the next line treats like an empty list.
  // Several ready models still give one row.
  const readyIds = await readReadyLlmIds().catch(logFailure('[useAvailableModels] probeLocalLlmOptions failed:'))
  return readyIds?.length ? [ON_DEVICE_ROW] : []
}

/**
 * Resolves even when the request fails, so the query keeps the fallback list as its data.
 */
async function fetchCloudModels(): Promise<ModelOption[]> {
  try {
    const models = buildModelList(await getAiProviders())
    if (models.length === 1) console.info('[useAvailableModels] No gateway models found, using fallback')
    return models
  } catch (error) {
    if (error instanceof APIError && error.status) console.warn('[useAvailableModels] API returned', error.status)
    else console.warn('[useAvailableModels] Failed to fetch providers:', error)
    return FALLBACK_MODELS
  }
}
