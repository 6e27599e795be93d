/** Finds the largest context that still lets every layer stay on the graphics card. */
import { BYTES_PER_MIB } from '../vram'

/** The binding rounds a context up to a multiple of this. */
const CONTEXT_ALIGNMENT_TOKENS = 256

/** Never decreases with its argument. */
type Estimator = (count: number) => number | Promise<number>

export interface ContextFitInputs {
  freeVramBytes: number
  reserveBytes: number
  /** With every layer on the card. */
  weightsVramBytes: number
  requestedPerSeqTokens: number
  sequences: number
  minPerSeqTokens: number
  trainContextSize?: number
  estimateContextVramBytes: Estimator
  totalLayers?: number
  estimateWeightsVramBytes?: Estimator
}

export interface ContextFitPlan {
  fits: boolean
  perSeqTokens: number
  fitBudgetTokens: number
  /** Only when some layers must stay on the processor. */
  gpuLayers?: number
  detail: string
}

/** Never throws: a size whose estimate fails does not fit. */
export async function planContextFit(inputs: ContextFitInputs): Promise<ContextFitPlan> {
  const { freeVramBytes, reserveBytes, weightsVramBytes, requestedPerSeqTokens, trainContextSize } = inputs
  const maxTokens = Math.min(requestedPerSeqTokens, trainContextSize || requestedPerSeqTokens)
  const maxSteps = Math.floor(maxTokens / CONTEXT_ALIGNMENT_TOKENS)
  const minSteps = Math.min(maxSteps, Math.ceil(inputs.minPerSeqTokens / CONTEXT_ALIGNMENT_TOKENS))
  const contextBytes = (steps: number) => estimate(inputs.estimateContextVramBytes, steps * CONTEXT_ALIGNMENT_TOKENS)
  const room = freeVramBytes - reserveBytes - weightsVramBytes

  const figures = `free ${toMib(freeVramBytes)}, reserve ${toMib(reserveBytes)}, weights ${toMib(weightsVramBytes)} MiB`
  const plan = (steps: number, verdict: string, gpuLayers?: number): ContextFitPlan => {
    const perSeqTokens = steps * CONTEXT_ALIGNMENT_TOKENS
    const fitBudgetTokens = perSeqTokens * inputs.sequences
    const detail = `${verdict}: ${perSeqTokens || inputs.minPerSeqTokens} tokens/seq (${figures})`
    return { fits: steps > 0, perSeqTokens, fitBudgetTokens, gpuLayers, detail }
  }

  if ((await contextBytes(maxSteps)) <= room) return plan(maxSteps, 'full requested context fits')
  const minContextBytes = await contextBytes(minSteps)
  if (minContextBytes <= room) {
    const steps = await findLargest(minSteps, maxSteps - 1, async (each) => (await contextBytes(each)) <= room)
    return plan(steps, 'a smaller context keeps every layer on the GPU')
  }
  const layers = await countFittingLayers(inputs, freeVramBytes - reserveBytes - minContextBytes)
  if (layers === 0) return plan(0, 'no fit for the smallest context')
  return plan(minSteps, `${layers} of ${inputs.totalLayers} layers fit beside the smallest context`, layers)
}

async function countFittingLayers(inputs: ContextFitInputs, roomBytes: number): Promise<number> {
  const { totalLayers, estimateWeightsVramBytes } = inputs
  if (!totalLayers || !estimateWeightsVramBytes) return 0
  return findLargest(
    0,
    totalLayers - 1,
    async (layers) => (await estimate(estimateWeightsVramBytes, layers)) <= roomBytes,
  )
}

/** A binary search, because every estimate adds to the load time. `from` is taken to fit. */
async function findLargest(from: number, to: number, fits: (value: number) => Promise<boolean>): Promise<number> {
  let [low, high] = [from, to]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (await fits(middle)) low = middle
    else high = middle - 1
  }
  return low
}

async function estimate(estimator: Estimator, count: number): Promise<number> {
  try {
    return await estimator(count)
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

function toMib(bytes: number): number {
  return Math.round(bytes / BYTES_PER_MIB)
}
