/** The rows of the AI model pickers. */
import type { MessageKey } from '@renderer/lib/i18n'
import { LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { isStaffRole } from '@shared/cloud/account'
import { type AiProvider, type AiProvidersReply, GATEWAY_MODEL_PREFIX } from '@shared/cloud/ai'
import type { modelWords } from './words'

type ModelWord = MessageKey<typeof modelWords>

/** Where a row has a key, `useAvailableModels` fills in the text beside it. */
export interface ModelOption {
  /** Empty for Default: the service chooses. */
  value: string
  label: string
  labelKey?: ModelWord
  description?: string
  descriptionKey?: ModelWord
  group?: string
  groupKey?: ModelWord
  /** The answer arrives in pieces. */
  sse: boolean
  icon?: 'Cpu'
  isLocal?: boolean
}

const GATEWAY_IDS = ['quorvel', 'assemblyai', 'quorvel-gateway']

const DEFAULT_ROW: ModelOption = { value: '', label: '', labelKey: 'meetingAiDefaultModel', sse: true }

export const ON_DEVICE_ROW: ModelOption = {
  value: LOCAL_AI_MODEL_AUTO,
  label: '',
  labelKey: 'meetingAiLocalAuto',
  descriptionKey: 'meetingAiLocalAutoDetail',
  groupKey: 'meetingAiLocalGroup',
  sse: true,
  icon: 'Cpu',
  isLocal: true,
}

export const FALLBACK_MODELS = [DEFAULT_ROW]

export function buildModelList(reply: AiProvidersReply): ModelOption[] {
  const names = gatewaysOf(reply).flatMap(({ availableModels }) => availableModels ?? [])
  const rows = names.map((name) => ({
    value: GATEWAY_MODEL_PREFIX + name,
    label: name,
    group: 'Quorvel Gateway',
    sse: false,
  }))
  return [DEFAULT_ROW, ...rows]
}

/** The on-device rows come first, but after Default. */
export function mergeWithLocal(cloudRows: ModelOption[], localRows: ModelOption[]): ModelOption[] {
  return cloudRows.toSpliced(cloudRows[0]?.value === '' ? 1 : 0, 0, ...localRows)
}

/** Gateway models are for administrators. A picker with one row is not shown. */
export function visibleModelsFor(models: ModelOption[], role: string | null | undefined): ModelOption[] {
  return isStaffRole(role) ? models : models.filter(({ value, isLocal }) => value === '' || isLocal)
}

function gatewaysOf({ providers = [] }: AiProvidersReply): AiProvider[] {
  return providers.filter(({ providerId, id }) => GATEWAY_IDS.includes(providerId ?? id ?? ''))
}
