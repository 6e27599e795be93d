import type { LlamaContext, LlamaContextSequence, LlamaModel, Token } from 'node-llama-cpp'

const FILLER = 'The meeting began with a short review of the week. '

export function fillerTokens(model: LlamaModel, count: number): Token[] {
  const sentenceTokens = model.tokenize(FILLER).length
  return model.tokenize(FILLER.repeat(2 * Math.ceil(count / sentenceTokens))).slice(0, count)
}

/** Reads `tokens`, then generates up to `count` more. Returns how many came. */
export async function decode(sequence: LlamaContextSequence, tokens: Token[], count: number): Promise<number> {
  let decoded = 0
  for await (const _token of sequence.evaluate(tokens, { yieldEogToken: true })) {
    if (++decoded === count) break
  }
  return decoded
}

/** Runs `work` on an empty sequence, and gives the sequence back to the context afterwards. */
export async function withSequence<Result>(
  context: LlamaContext,
  work: (sequence: LlamaContextSequence) => Promise<Result>,
): Promise<Result> {
  const sequence = context.getSequence()
  try {
    return await work(sequence)
  } finally {
    await sequence.dispose().catch(() => {})
  }
}
