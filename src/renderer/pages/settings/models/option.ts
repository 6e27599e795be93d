import { modelVariant } from '@renderer/lib/local-mode/model-names'
import { type ModelStates, type ModelStatus, percentOf, statusOf } from '@renderer/lib/local-mode/model-states'
import { assessFit, type FitVerdict } from '@renderer/lib/local-mode/smart-picks'
import type { OfflineModelEntry, OfflineModelKind } from '@shared/models/catalogue'
import type { HardwareProfile } from '@shared/models/hardware'

export const PURPOSE_BY_TIER = { lite: 'quick', standard: 'everyday', quality: 'quality' } as const

/** A bundle shows the first of these that one of its models has. */
const STATUS_RANK: ModelStatus[] = ['downloading', 'queued', 'failed', 'available', 'ready']

type ModelSpeed = 'fastest' | 'fast' | 'balanced' | 'slowest'

interface OptionStatus {
  status: ModelStatus
  /** Only while it is downloading. */
  percent: number | null
  /** Only when it has failed. */
  error: string | null
}

/** One row of the Models page: a model, or the files that only work together. */
export interface LocalModelOption extends OptionStatus {
  id: string
  modelIds: string[]
  kind: OfflineModelKind
  variant: string
  /** The code of the one language that it is for. */
  language?: string
  sizeBytes: number
  /** The memory that it runs well with, and the least that it runs with. */
  memoryGb: number
  needsGb: number
  /** How many it knows. */
  languages: number | null
  /** Compared with the others of its kind; null where there are none. */
  speed: ModelSpeed | null
  accuracy: number | null
  fit: FitVerdict
  pick: boolean
  purpose: (typeof PURPOSE_BY_TIER)[keyof typeof PURPOSE_BY_TIER] | null
  /** For a speech model: for files and full transcripts. */
  inUse: boolean
  liveInUse: boolean
  /** The newer model that replaces it. */
  update: { modelId: string; sizeBytes: number } | null
}

/** What an option knows of itself; the catalogue adds how it stands among the others. */
export function optionOf(
  entry: OfflineModelEntry,
  computer: ModelStates & { hardware: HardwareProfile | null },
  bundled: OfflineModelEntry[] = [],
): LocalModelOption {
  const members = [entry, ...bundled]
  const modelIds = members.map(({ id }) => id)
  return {
    ...bundleStatus(modelIds, computer),
    id: entry.id,
    modelIds,
    kind: entry.kind,
    variant: modelVariant(entry),
    sizeBytes: members.reduce((sum, { size_bytes }) => sum + size_bytes, 0),
    memoryGb: entry.recommended_ram_gb,
    needsGb: entry.min_ram_gb,
    languages: entry.languages.length || null,
    fit: assessFit(entry, computer.hardware),
    speed: null,
    accuracy: null,
    pick: false,
    purpose: null,
    inUse: false,
    liveInUse: false,
    update: null,
  }
}

/** `position` counts from the smallest of `count` models. */
export function speedFor(position: number, count: number): ModelSpeed {
  if (position === 0) return 'fastest'
  if (position === count - 1) return 'slowest'
  return position < (count - 1) / 2 ? 'fast' : 'balanced'
}

/** From 1 to 5. */
export function accuracyFor(position: number, count: number): number {
  return Math.max(1, 5 - (count - 1 - position))
}

function bundleStatus(modelIds: string[], models: ModelStates): OptionStatus {
  const rankOf = (modelId: string) => STATUS_RANK.indexOf(statusOf(modelId, models))
  const shown = modelIds.reduce((first, other) => (rankOf(other) < rankOf(first) ? other : first))
  const status = statusOf(shown, models)
  return {
    status,
    percent: status === 'downloading' ? percentOf(shown, models) : null,
    error: status === 'failed' ? (models.states[shown]?.error_text ?? null) : null,
  }
}
