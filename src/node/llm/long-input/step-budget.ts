/** Left unused by every step. It also covers the markers of the chat format. */
export const FIT_SAFETY_TOKENS = 256

const THOUGHT_SHARE = 0.12
const ANSWER_SIZES = {
  final: { share: 0.22, min: 768, max: 2560 },
  merge: { share: 0.15, min: 512, max: 1536 },
  part: { share: 0.12, min: 384, max: 1280 },
}

export type StepKind = keyof typeof ANSWER_SIZES

/** In tokens. */
export interface StepBudget {
  thought: number
  answer: number
  input: number
}

/** Divides the context for one call. The shell is the prompt without the transcript or notes that it carries. */
export function stepBudget(
  contextTokens: number,
  kind: StepKind,
  shellTokens: number,
  thoughtCeiling: number,
): StepBudget {
  const context = Math.max(0, Math.floor(contextTokens))
  const { share, min, max } = ANSWER_SIZES[kind]
  const thought = Math.max(0, Math.floor(Math.min(thoughtCeiling, context * THOUGHT_SHARE)))
  const answer = Math.min(max, Math.max(min, Math.floor(context * share)))
  const input = Math.max(0, context - FIT_SAFETY_TOKENS - Math.max(0, shellTokens) - thought - answer)
  return { thought, answer, input }
}
