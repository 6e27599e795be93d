/** A graphics back end compiles its programs on first use. Doing that at load keeps it out of the first answer. */
import type { Logger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { EffectiveBackend } from '@shared/models/language-model'
import type { LlamaContext, LlamaModel } from 'node-llama-cpp'
import { decode, fillerTokens, withSequence } from './sequence'

const WARMUP_PROMPT_TOKENS = 128
const WARMUP_DECODE_TOKENS = 2

export function shouldRunLoadWarmup(isEnabled: boolean | undefined, backend: EffectiveBackend): boolean {
  return isEnabled !== false && backend !== 'cpu' && backend !== 'cpu-fallback-no-devices'
}

/** Never throws, and leaves nothing in the context. */
export async function runLoadWarmup(model: LlamaModel, context: LlamaContext, log: Logger): Promise<void> {
  try {
    const tokens = fillerTokens(model, WARMUP_PROMPT_TOKENS)
    await withSequence(context, (sequence) => decode(sequence, tokens, WARMUP_DECODE_TOKENS))
    log.info('GPU warm-up complete')
  } catch (error) {
    log.warn(`GPU warm-up failed: ${errorMessage(error)}`)
  }
}
