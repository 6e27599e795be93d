/** Turns the tuning settings into the values that the engines use, and says where each value came from. */
import type { SettingKey } from '../settings'

/**
 * Pairs each field with the key of its stored setting. readTuningSettings walks this table, so a
 * new entry is read without further code, and the compiler refuses a key that SettingKey lacks.
 */
const TUNING_KEYS = {
  cpuThreadsAuto: 'cpu_threads_auto',
  cpuThreadsManual: 'cpu_threads_manual',
  whisperProcessorsAuto: 'whisper_processors_auto',
  whisperProcessorsManual: 'whisper_processors_manual',
  whisperSpeedMode: 'whisper_speed_mode',
  qwen3EnrichDeterministic: 'qwen3_enrich_deterministic',
  qwen3GpuLayersAuto: 'qwen3_gpu_layers_auto',
  qwen3GpuLayersManual: 'qwen3_gpu_layers_manual',
  qwen3UseMmapAuto: 'qwen3_use_mmap_auto',
  qwen3UseMmapManual: 'qwen3_use_mmap_manual',
} as const satisfies Record<string, SettingKey>

/** The stored texts. Unset always means automatic. */
type RawTuningSettings = Partial<Record<keyof typeof TUNING_KEYS, string | null>>

type TuningSource = 'auto' | 'manual' | 'manual-invalid-fallback-to-auto'

interface Origin {
  source: TuningSource
  /** Present exactly when a manual value was rejected. */
  warning?: string
}

export interface TuningResolution<Value = number> extends Origin {
  value: Value
}

export interface Machine {
  /** Absent when it could not be detected. */
  physicalCores?: number
  logicalCores: number
}

/**
 * The two optional fields are set together, and only when the count was lowered.
 */
interface ProcessorDecision extends TuningResolution {
  clamp?: 'gpu-single' | 'int32-overflow-guard'
  /** The value before the clamp. */
  requested?: number
}

interface GpuLayersMachine {
  vramMb?: number
  /** The inference library listed a GPU. */
  gpuDeviceEnumerated?: boolean
  modelSizeMb?: number
  approxLayerCount?: number
  /**
   * Has to be in MB, since it divides the usable memory. When given, it replaces modelSizeMb /
   * approxLayerCount.
   */
  bytesPerLayerMb?: number
}

/**
 * `fit` leaves the number to the inference library. Only a manual `partial` is exact. An automatic one is an upper
 * limit, because it is worked out from the card's total memory, of which other programs hold a part.
 */
type GpuLayers = { kind: 'fit' | 'cpu' } | { kind: 'partial'; layers: number }
type GpuLayersDecision = GpuLayers & Origin

/** The speech engine resamples every input to this rate before it splits it. */
const WHISPER_PCM_SAMPLE_RATE_HZ = 16_000
const INT32_MAX = 2_147_483_647
const SHORT_FILE_SEC = 300
const MAX_AUTO_PROCESSORS = 4
/**
 * Taken off the card's memory before layers are counted, so a card with 500 MB or less gets `cpu`
 * in automatic mode.
 */
const GPU_HEADROOM_MB = 500

export function readTuningSettings(get: (key: SettingKey) => string | null | undefined): RawTuningSettings {
  // An empty text becomes null, so the resolvers see it as unset.
  return Object.fromEntries(Object.entries(TUNING_KEYS).map(([field, key]) => [field, get(key) || null]))
}

function physicalCoresOf({ physicalCores, logicalCores }: Machine): number {
  // Two logical cores are counted as one physical core: 12 give 6, and the lower bound keeps a
  // single one at 1.
  return physicalCores && physicalCores > 0 ? physicalCores : Math.max(1, Math.floor(logicalCores / 2))
}

export function resolveCpuThreads(machine: Machine, settings: RawTuningSettings): TuningResolution {
  const auto = physicalCoresOf(machine)
  if (settings.cpuThreadsAuto !== 'false') return { value: auto, source: 'auto' }
  // A manual count may go up to the logical cores, so it can exceed the automatic one.
  return resolveManualCount('CPU thread', settings.cpuThreadsManual, auto, Math.max(1, machine.logicalCores))
}

function resolveWhisperProcessorsUnclamped(
  machine: Machine,
  settings: RawTuningSettings,
  durationSec: number,
): TuningResolution {
  const cores = physicalCoresOf(machine)
  // A duration of zero is not short. It gets the count by cores here, and the overflow guard then
  // lowers it to 1.
  const isShort = durationSec > 0 && durationSec < SHORT_FILE_SEC
  // Half the cores, between 1 and 4: 6 cores give 3, and 16 give 4.
  const auto = isShort ? 1 : Math.min(MAX_AUTO_PROCESSORS, Math.max(1, Math.floor(cores / 2)))
  if (settings.whisperProcessorsAuto !== 'false') return { value: auto, source: 'auto' }
  return resolveManualCount('whisper --processors', settings.whisperProcessorsManual, auto, cores)
}

/**
 * Limits manual counts as well as automatic ones. The GPU case can return before the overflow
 * check, because one processor passes that check at any duration. The source and warning are
 * carried over, so a lowered override still reads as manual.
 */
export function resolveWhisperProcessors(
  machine: Machine,
  settings: RawTuningSettings,
  durationSec: number,
  runtime: { gpuBackend?: boolean } = {},
): ProcessorDecision {
  const decision = resolveWhisperProcessorsUnclamped(machine, settings, durationSec)
  const requested = decision.value
  if (runtime.gpuBackend && requested > 1) return { ...decision, value: 1, clamp: 'gpu-single', requested }
  const safe = maxOverflowSafeProcessors(requested, durationSec)
  return safe < requested ? { ...decision, value: safe, clamp: 'int32-overflow-guard', requested } : decision
}

/** The speech engine computes the offset of its last split in a signed 32-bit integer. */
function isProcessorCountOverflowSafe(processors: number, durationSec: number): boolean {
  // This must come before the test of the duration: it ends the countdown in
  // maxOverflowSafeProcessors at 1, even for a duration that is not a number.
  if (!Number.isFinite(processors) || processors <= 1) return true
  if (!Number.isFinite(durationSec) || durationSec <= 0) return false
  const samplesPerProcessor = Math.floor(Math.floor(durationSec * WHISPER_PCM_SAMPLE_RATE_HZ) / processors)
  // The product is an ordinary number here, so it can pass the limit and still be compared. For 40
  // minutes, 3 processors give 200 * 12,800,000 = 2,560,000,000, which is too much, and 2 give 100
  // * 19,200,000 = 1,920,000,000, which fits.
  return 100 * (processors - 1) * samplesPerProcessor <= INT32_MAX
}

function maxOverflowSafeProcessors(requested: number, durationSec: number): number {
  let processors = Number.isFinite(requested) ? Math.max(1, Math.floor(requested)) : 1
  while (!isProcessorCountOverflowSafe(processors, durationSec)) processors--
  return processors
}

export function resolveQwen3UseMmap(settings: RawTuningSettings): TuningResolution<boolean> {
  if (settings.qwen3UseMmapAuto !== 'false') return { value: true, source: 'auto' }
  const manual = settings.qwen3UseMmapManual?.trim().toLowerCase()
  if (manual === 'true' || manual === 'false') return { value: manual === 'true', source: 'manual' }
  return { value: true, ...rejected('mmap', settings.qwen3UseMmapManual, "'true' or 'false'", true) }
}

export function resolveQwen3GpuLayers(machine: GpuLayersMachine, settings: RawTuningSettings): GpuLayersDecision {
  // Worked out even when there is an override, since a rejected one falls back to this value and
  // its warning names it.
  const auto = autoGpuLayers(machine)
  if (settings.qwen3GpuLayersAuto !== 'false') return { ...auto, source: 'auto' }
  const manual = settings.qwen3GpuLayersManual?.trim().toLowerCase() ?? ''
  if (manual === 'max') return { kind: 'fit', source: 'manual' }
  if (manual === '0' || manual === 'cpu') return { kind: 'cpu', source: 'manual' }
  // Zero was handled above. Leading zeros, signs and fractions do not match, so "014" is rejected.
  // No upper limit is applied.
  if (/^[1-9]\d*$/.test(manual)) return { kind: 'partial', layers: Number(manual), source: 'manual' }
  const shown = auto.kind === 'partial' ? auto.layers : auto.kind
  return { ...auto, ...rejected('GPU layers', settings.qwen3GpuLayersManual, "'max', 'cpu' or a whole number", shown) }
}

export function resolveWhisperSpeedMode(settings: RawTuningSettings): {
  mode: 'fast' | 'accurate'
  extraArgs: string[]
} {
  if (settings.whisperSpeedMode === 'accurate') return { mode: 'accurate', extraArgs: [] }
  return { mode: 'fast', extraArgs: ['--temperature', '0.0'] }
}

export function resolveQwen3EnrichDeterministic(settings: RawTuningSettings): boolean {
  return settings.qwen3EnrichDeterministic !== 'false'
}

function autoGpuLayers(machine: GpuLayersMachine): GpuLayers {
  const { vramMb, modelSizeMb, approxLayerCount } = machine
  // Unknown memory differs from 0 MB: a listed GPU gets `fit` here, while 0 MB ends as `cpu`
  // below.
  if (vramMb === undefined) return { kind: machine.gpuDeviceEnumerated ? 'fit' : 'cpu' }
  const usableMb = vramMb - GPU_HEADROOM_MB
  if (usableMb <= 0) return { kind: 'cpu' }
  if (!modelSizeMb || usableMb >= modelSizeMb) return { kind: 'fit' }
  const layerMb = machine.bytesPerLayerMb ?? (approxLayerCount && modelSizeMb / approxLayerCount)
  // Without a layer size there is nothing to divide by, so the number is left to the inference
  // library.
  if (!layerMb) return { kind: 'fit' }
  const layers = Math.floor(usableMb / layerMb)
  return layers >= 1 ? { kind: 'partial', layers } : { kind: 'cpu' }
}

function resolveManualCount(
  name: string,
  text: string | null | undefined,
  auto: number,
  max: number,
): TuningResolution {
  // A text without leading digits gives NaN, which fails the comparison below just as 0 and
  // negative numbers do.
  const manual = Number.parseInt(text ?? '', 10)
  if (manual >= 1) return { value: Math.min(manual, max), source: 'manual' }
  return { value: auto, ...rejected(name, text, 'a positive integer', auto) }
}

/**
 * Returns no value of its own: callers spread the result over their automatic value. The text is
 * quoted as it was stored, not trimmed.
 */
function rejected(name: string, text: string | null | undefined, expected: string, auto: unknown): Origin {
  return {
    source: 'manual-invalid-fallback-to-auto',
    warning: `Manual ${name} override "${text ?? ''}" is not ${expected}; using auto-detected value (${auto}) instead.`,
  }
}
