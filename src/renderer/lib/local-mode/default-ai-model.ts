/** The values of the setting `offline_default_ai_model`. */

export const CLOUD_AI_MODEL = 'cloud-default'
/** The largest language model that is ready. */
export const LOCAL_AI_MODEL_AUTO = 'local-qwen3-auto'

const LOCAL_PREFIX = 'local-'

export function isLocalAiModel(value: string | undefined): value is string {
  return value?.startsWith(LOCAL_PREFIX) ?? false
}

/** `readyIds` are the ready language models, smallest first. Null for a cloud value. */
export function resolveLocalLlmId(value: string | undefined, readyIds: readonly string[]): string | null {
  if (!isLocalAiModel(value)) return null
  return value === LOCAL_AI_MODEL_AUTO ? (readyIds.at(-1) ?? null) : value.slice(LOCAL_PREFIX.length)
}
