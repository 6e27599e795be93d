/** How the speech model and the language model share the memory of the graphics card. A MB here is a mebibyte. */
import { BYTES_PER_MIB, SYSTEM_GRAPHICS_RESERVE_MB } from '@node/llm/vram'
import type { PlacementReaders } from './readers'

/** After the memory figures that whisper.cpp publishes, with room for the buffers of a graphics back end. */
const MEASURED_WHISPER_VRAM_MB: Record<string, number> = {
  'whisper-tiny': 300,
  'whisper-base': 400,
  'whisper-base.en': 400,
  'whisper-small-q5-1': 600,
  'whisper-small': 900,
  'whisper-small-en': 900,
  'whisper-medium': 2200,
  'whisper-medium-en': 2200,
  'whisper-large-v3-turbo-q5-0': 1200,
  'whisper-large-v3-turbo-q8-0': 1500,
  'whisper-large-v3-turbo': 2200,
  'whisper-large-v3-q5-0': 2000,
  'whisper-large-v3': 3900,
}
const WHISPER_VRAM_FILE_SIZE_FACTOR = 1.2
const WHISPER_VRAM_FIXED_OVERHEAD_MB = 350
const WHISPER_VRAM_FALLBACK_MB = 2200
const LLM_MIN_RUNTIME_VRAM_MB = 1024

export function estimateWhisperVramMb(modelId?: string | null, fileBytes?: number): number {
  const known = MEASURED_WHISPER_VRAM_MB[modelId?.trim().toLowerCase() ?? '']
  if (isPositive(known)) return known
  if (!isPositive(fileBytes)) return WHISPER_VRAM_FALLBACK_MB
  return Math.ceil((fileBytes / BYTES_PER_MIB) * WHISPER_VRAM_FILE_SIZE_FACTOR + WHISPER_VRAM_FIXED_OVERHEAD_MB)
}

/** The estimate for the speech model that live recordings use. */
export function resolveLiveSttVramMb(readers: PlacementReaders): number {
  const modelId = readers.getSetting('offline_meeting_stt_model')
  const path = findModelPath(readers, modelId)
  return estimateWhisperVramMb(modelId, path ? readers.getFileBytes(path) : undefined)
}

/** The VRAM that a loading language model must leave unspent. */
function resolveLlmFitReserveMb(
  transcriptionActive: boolean,
  whisperVramMb: number,
  freeReadingIsSystemWide: boolean,
): number {
  return SYSTEM_GRAPHICS_RESERVE_MB + (transcriptionActive && !freeReadingIsSystemWide ? whisperVramMb : 0)
}

export function resolveFitReserveMbNow(readers: PlacementReaders, freeReadingIsSystemWide: boolean): number {
  try {
    const isActive = readers.isLocalTranscriptionActive()
    return resolveLlmFitReserveMb(isActive, resolveLiveSttVramMb(readers), freeReadingIsSystemWide)
  } catch {
    return resolveLlmFitReserveMb(false, WHISPER_VRAM_FALLBACK_MB, false)
  }
}

/** The size of the named model, or else of the loaded one. */
export function resolveLlmWeightsMb(
  readers: PlacementReaders,
  llmModelId: string | null | undefined,
  modelPath = findModelPath(readers, llmModelId) ?? readers.getLoadedModelPath(),
): { weightsMb?: number; modelPath: string | null } {
  const bytes = modelPath ? readers.getFileBytes(modelPath) : undefined
  return { weightsMb: isPositive(bytes) ? bytes / BYTES_PER_MIB : undefined, modelPath }
}

/** Whether both models fit on the card. What is unknown does not fit. */
export function resolveLlmCoResidency(
  totalVramMb: number | undefined,
  weightsMb: number | undefined,
  whisperVramMb: number,
): { fits: boolean; detail: string } {
  if (!isPositive(totalVramMb)) return { fits: false, detail: 'no graphics card with a known amount of memory' }
  if (!isPositive(weightsMb)) return { fits: false, detail: 'the size of the model is unknown' }
  const neededMb = Math.ceil(weightsMb + LLM_MIN_RUNTIME_VRAM_MB + whisperVramMb + SYSTEM_GRAPHICS_RESERVE_MB)
  return {
    fits: neededMb <= totalVramMb,
    detail: `both models need ~${neededMb} MB and the card has ${totalVramMb} MB`,
  }
}

/** `freeVramMbNow` is read with the language model loaded, and counts every program. */
export function resolveKeepLoadedLlmForFileTranscription(
  freeVramMbNow: number | undefined,
  whisperVramMb: number | undefined,
): { keep: boolean; detail: string } {
  const unproven = 'cannot be proven to fit beside the loaded model'
  if (!isPositive(freeVramMbNow)) {
    return { keep: false, detail: `no system-wide free-VRAM reading on this machine, so whisper ${unproven}` }
  }
  if (!isPositive(whisperVramMb)) {
    return { keep: false, detail: `the transcription model size is unknown, so it ${unproven}` }
  }
  const neededMb = Math.ceil(whisperVramMb + SYSTEM_GRAPHICS_RESERVE_MB)
  const keep = freeVramMbNow >= neededMb
  const free = `${keep ? '' : 'only '}${Math.round(freeVramMbNow)}`
  return { keep, detail: `whisper needs ~${neededMb} MB and ${free} MB is free with the model loaded` }
}

/** A row that can't be read counts as missing. */
function findModelPath(readers: PlacementReaders, modelId: string | null | undefined): string | null {
  try {
    return modelId ? readers.getModelPath(modelId) : null
  } catch {
    return null
  }
}

function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0
}
