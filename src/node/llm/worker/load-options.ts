/** Turns a load request and its VRAM plan into the binding's options. */
import type { LlamaModelOptions } from 'node-llama-cpp'
import type { LlmContextBudget, LlmLoadInput } from '../protocol'
import type { ContextFitPlan } from './context-fit-planner'

/** Less does not hold the instructions for a summary, a useful stretch of transcript and the answer. */
export const MIN_USABLE_CONTEXT_TOKENS = 8192

type ContextSizeOption = number | 'auto' | { min?: number; max?: number }

export function resolveLoadReadMode(
  { useMmap, mmapChoice, gpuLayers }: Pick<LlmLoadInput, 'useMmap' | 'mmapChoice' | 'gpuLayers'>,
  isFullOffload: boolean,
): { useMmap: boolean; reason: string } {
  if (mmapChoice !== 'auto') return { useMmap, reason: 'mmap pinned in Settings' }
  if (gpuLayers.kind !== 'fit' || !isFullOffload) {
    return { useMmap, reason: 'weights stay in host memory: mapped, so they stay file-backed' }
  }
  return {
    useMmap: false,
    reason: 'every layer goes to the GPU: reading the file, not mapping it, so the load does not flood the disk queue',
  }
}

/** The binding throws when an exact number does not fit, so it gets one only from the person. */
export function resolveGpuLayersOption(
  asked: LlmLoadInput['gpuLayers'],
  plan: ContextFitPlan | null,
): LlamaModelOptions['gpuLayers'] {
  if (asked.kind === 'cpu') return 0
  if (asked.kind === 'partial' && !asked.isLimit) return asked.layers
  const max = smallest([plan?.gpuLayers, asked.kind === 'partial' ? asked.layers : undefined])
  return { max, fitContext: { contextSize: plan?.perSeqTokens || undefined } }
}

export function contextBudgetToCreateOption(budget: LlmContextBudget, plannedTokens?: number): ContextSizeOption {
  if (budget.kind === 'fixed') return budget.size
  const max = smallest([budget.max, plannedTokens])
  return max ? { max } : 'auto'
}

/** Returns null when `base` needs no floor. */
export function withUsableContextFloor(base: ContextSizeOption, trainContextSize?: number): ContextSizeOption | null {
  const min = MIN_USABLE_CONTEXT_TOKENS
  if (typeof base === 'number' || (trainContextSize && trainContextSize < min)) return null
  if (base === 'auto' || !base.max) return { min }
  return { min, max: smallest([Math.max(base.max, min), trainContextSize]) }
}

function smallest(limits: (number | undefined)[]): number | undefined {
  const known = limits.filter((limit): limit is number => limit !== undefined && limit > 0)
  return known.length > 0 ? Math.min(...known) : undefined
}
