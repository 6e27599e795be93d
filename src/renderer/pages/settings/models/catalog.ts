/** Turns the manifest and the state of this computer into the options of the Models page. */
import { resolveLocalLlmId } from '@renderer/lib/local-mode/default-ai-model'
import { type ModelStates, readyModelIds, statusOf } from '@renderer/lib/local-mode/model-states'
import { smartPickModels } from '@renderer/lib/local-mode/smart-picks'
import { generalSpeechModels, resolveLiveSttModel } from '@renderer/lib/local-mode/speech-model'
import type { OfflineModelEntry } from '@shared/models/catalogue'
import type { HardwareProfile } from '@shared/models/hardware'
import { pendingLlmUpgrade, withoutReplacedLlms } from '@shared/models/llm-upgrades'
import { LANGUAGE_WHISPER_MODELS, resolveFileSttModel, streamingAsrLanguage } from '@shared/models/speech-models'
import { speakerBundleIds } from '@shared/speakers/speaker-models'
import { accuracyFor, type LocalModelOption, optionOf, PURPOSE_BY_TIER, speedFor } from './option'

export interface CatalogInput extends ModelStates {
  models: readonly OfflineModelEntry[]
  hardware: HardwareProfile | null
  /** The settings that name the models for files, live captions, AI work and speakers. */
  defaultStt?: string
  liveStt?: string
  defaultAi?: string
  speakerModel?: string
}

/** Each list is in rising size. */
export interface LocalModelCatalog {
  transcription: LocalModelOption[]
  llm: LocalModelOption[]
  /** One option, or none. */
  diarization: LocalModelOption[]
  /** Speech models for one language. */
  languageModels: LocalModelOption[]
  /** Streaming models for live captions, one language each. */
  streaming: LocalModelOption[]
  /** What is left out because this computer has too little memory for it. */
  hidden: LocalModelOption[]
  /** The ids of the picks that are not ready, in the order of installation. */
  pendingPicks: string[]
  picksReady: boolean
}

export function localModelCatalog(input: CatalogInput): LocalModelCatalog {
  const models = withoutReplacedLlms(input.models, (id) => input.states[id]?.state)
  const picks = input.hardware ? smartPickModels(models, input.hardware).map(({ id }) => id) : []
  const pendingPicks = picks.filter((id) => statusOf(id, input) !== 'ready')
  const streaming = streamingOptions(input)
  const liveId = liveModelId(input, streaming)
  const markLive = (option: LocalModelOption) => ({ ...option, liveInUse: option.id === liveId })
  const speech = speechOptions(input, picks).map(markLive)
  const llm = llmOptions(models, input, picks)
  const isListed = ({ fit, status }: LocalModelOption) => fit.verdict !== 'wont_fit' || status !== 'available'
  return {
    transcription: speech.filter(isListed),
    llm: llm.filter(isListed),
    diarization: speakerOptions(input, picks),
    languageModels: languageOptions(input),
    streaming: streaming.map(markLive),
    hidden: [...speech, ...llm].filter((option) => !isListed(option)),
    pendingPicks,
    picksReady: picks.length > 0 && pendingPicks.length === 0,
  }
}

/** The model that a test fetches when none is ready. */
export function testModelOption({ transcription }: LocalModelCatalog): LocalModelOption | null {
  return transcription.find(({ pick }) => pick) ?? transcription[0] ?? null
}

export function listedOptions(catalog: LocalModelCatalog): LocalModelOption[] {
  const { transcription, diarization, llm, languageModels, streaming } = catalog
  return [...transcription, ...diarization, ...llm, ...languageModels, ...streaming]
}

function speechOptions(input: CatalogInput, picks: string[]): LocalModelOption[] {
  const entries = bySize(generalSpeechModels(input.models))
  const readyIds = readyModelIds(input.states)
  const inUse = resolveFileSttModel({ batchSttModelId: input.defaultStt, liveSttModelId: input.liveStt, readyIds })
  return entries.map((entry, position) => ({
    ...optionOf(entry, input),
    ...rank(position, entries.length),
    pick: picks.includes(entry.id),
    purpose: PURPOSE_BY_TIER[entry.preset_tier],
    inUse: entry.id === inUse,
  }))
}

function llmOptions(listed: OfflineModelEntry[], input: CatalogInput, picks: string[]): LocalModelOption[] {
  const entries = bySize(listed.filter(({ kind }) => kind === 'llm'))
  const readyIds = entries.map(({ id }) => id).filter((id) => statusOf(id, input) === 'ready')
  const inUse = resolveLocalLlmId(input.defaultAi, readyIds)
  return entries.map((entry, position) => {
    const option = optionOf(entry, input)
    const pick = picks.includes(entry.id)
    // What is picked for a large graphics card runs in the memory of that.
    const fit = pick && option.fit.verdict === 'wont_fit' ? ({ verdict: 'fits', reason: 'ok' } as const) : option.fit
    return {
      ...option,
      ...rank(position, entries.length),
      pick,
      fit,
      inUse: entry.id === inUse && readyIds.includes(entry.id),
      update: updateOf(entry.id, input),
    }
  })
}

function updateOf(modelId: string, input: CatalogInput): LocalModelOption['update'] {
  const upgrade = pendingLlmUpgrade(
    (id) => input.states[id]?.state,
    (id) => findEntry(input, id) !== undefined,
  )
  const replacement = upgrade?.from === modelId && !input.queue.includes(upgrade.to) && findEntry(input, upgrade.to)
  return replacement ? { modelId: replacement.id, sizeBytes: replacement.size_bytes } : null
}

function speakerOptions(input: CatalogInput, picks: string[]): LocalModelOption[] {
  const [segmentation, embedding] = speakerBundleIds({
    setting: input.speakerModel,
    isReady: (id) => statusOf(id, input) === 'ready',
    inManifest: (id) => findEntry(input, id) !== undefined,
  }).map((id) => findEntry(input, id))
  if (!segmentation || !embedding) return []
  const option = optionOf(segmentation, input, [embedding])
  return [
    {
      ...option,
      id: 'diarization',
      languages: null,
      pick: picks.includes(segmentation.id),
      inUse: option.status === 'ready',
    },
  ]
}

function languageOptions(input: CatalogInput): LocalModelOption[] {
  return Object.entries(LANGUAGE_WHISPER_MODELS).flatMap(([language, modelId]) => {
    const entry = findEntry(input, modelId)
    return entry ? { ...optionOf(entry, input), language } : []
  })
}

/** The entry of a model's encoder has the model's id, and its three other files name that as their bundle. */
function streamingOptions(input: CatalogInput): LocalModelOption[] {
  const encoders = input.models.filter(({ kind, bundle_part }) => kind === 'streaming-asr' && bundle_part === 'encoder')
  return bySize(encoders).map((entry) => {
    const otherParts = input.models.filter(({ id, bundle_id }) => bundle_id === entry.id && id !== entry.id)
    return { ...optionOf(entry, input, otherParts), language: streamingAsrLanguage(entry.id) ?? undefined }
  })
}

function liveModelId(input: CatalogInput, streaming: LocalModelOption[]): string | null {
  const lacksAFile = (modelId: string) => streaming.some(({ id, status }) => id === modelId && status !== 'ready')
  const readyIds = readyModelIds(input.states).filter((id) => !lacksAFile(id))
  return resolveLiveSttModel({ liveSttModelId: input.liveStt, batchSttModelId: input.defaultStt, readyIds }).modelId
}

function rank(position: number, count: number) {
  return { speed: speedFor(position, count), accuracy: accuracyFor(position, count) }
}

function findEntry({ models }: CatalogInput, modelId: string): OfflineModelEntry | undefined {
  return models.find(({ id }) => id === modelId)
}

function bySize(entries: OfflineModelEntry[]): OfflineModelEntry[] {
  return entries.toSorted((a, b) => a.size_bytes - b.size_bytes)
}
