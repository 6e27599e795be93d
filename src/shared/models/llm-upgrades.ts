/** Language models that a newer one replaces. */
import type { OfflineModelState } from './model-state'

export interface LlmUpgrade {
  from: string
  to: string
}

type ModelStateLookup = (modelId: string) => OfflineModelState | undefined

const LLM_MODEL_UPGRADES: readonly LlmUpgrade[] = [{ from: 'qwen3.5-27b-ud-q4-k-xl', to: 'qwen3.8-27b-ud-q4-k-xl' }]

/** The upgrade to offer. */
export function pendingLlmUpgrade(
  stateOf: ModelStateLookup,
  isInManifest: (modelId: string) => boolean,
): LlmUpgrade | null {
  const isDue = ({ from, to }: LlmUpgrade) => stateOf(from) === 'ready' && isInManifest(to) && !isWanted(stateOf(to))
  return LLM_MODEL_UPGRADES.find(isDue) ?? null
}

/** For a picker: one model of each pair, and both only once the new one is on its way. */
export function withoutReplacedLlms<Model extends { id: string }>(
  models: readonly Model[],
  stateOf: ModelStateLookup,
): Model[] {
  const ids = new Set(models.map(({ id }) => id))
  const hidden = LLM_MODEL_UPGRADES.filter(({ from, to }) => ids.has(from) && ids.has(to)).flatMap(({ from, to }) => {
    if (!isPresent(stateOf(from))) return from
    return isWanted(stateOf(to)) ? [] : to
  })
  return models.filter(({ id }) => !hidden.includes(id))
}

export function replacedLlmsToRemove(stateOf: ModelStateLookup): LlmUpgrade[] {
  return LLM_MODEL_UPGRADES.filter(({ from, to }) => stateOf(to) === 'ready' && isPresent(stateOf(from)))
}

/** The older model that is installed and can stand in for `modelId`. */
export function installedReplacedModel(modelId: string, stateOf: ModelStateLookup): string | null {
  const standsIn = ({ from, to }: LlmUpgrade) => to === modelId && stateOf(from) === 'ready' && stateOf(to) !== 'ready'
  return LLM_MODEL_UPGRADES.find(standsIn)?.from ?? null
}

/** What to download for a recommended model: never one whose successor would be offered right afterwards. */
export function llmToInstall(
  modelId: string,
  stateOf: ModelStateLookup,
  isInManifest: (modelId: string) => boolean,
): string {
  const upgrade = LLM_MODEL_UPGRADES.find(({ from }) => from === modelId)
  return upgrade && stateOf(modelId) !== 'ready' && isInManifest(upgrade.to) ? upgrade.to : modelId
}

export function llmUpgradeNoticeSettingKey(newModelId: string): `llm_upgrade_notice:${string}` {
  return `llm_upgrade_notice:${newModelId}`
}

function isPresent(state: OfflineModelState | undefined): boolean {
  return state !== undefined && state !== 'not_downloaded'
}

/** Installed, or on its way. */
function isWanted(state: OfflineModelState | undefined): boolean {
  return isPresent(state) && state !== 'failed'
}
