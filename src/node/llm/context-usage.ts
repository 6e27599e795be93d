import { TOO_LITTLE_CONTEXT } from '@shared/failure-texts'

/** Tokens of the context that a prompt must leave free for the answer. */
const GENERATION_HEADROOM_TOKENS = 512

interface PromptContextUsage {
  promptTokens: number
  contextTokens: number
  usableTokens: number
  droppedTokens: number
  truncated: boolean
}

/** How much of a prompt a context holds. A context of 0 tokens is unknown, and never truncates. */
export function computePromptContextUsage(
  systemTokens: number,
  userTokens: number,
  contextSize: number,
): PromptContextUsage {
  const promptTokens = toCount(systemTokens) + toCount(userTokens)
  const contextTokens = toCount(contextSize)
  const usableTokens = Math.max(0, contextTokens - GENERATION_HEADROOM_TOKENS)
  const droppedTokens = contextTokens > 0 ? Math.max(0, promptTokens - usableTokens) : 0
  return { promptTokens, contextTokens, usableTokens, droppedTokens, truncated: droppedTokens > 0 }
}

/** Pages recognise it by the start of its message. */
export class LocalContextTooSmallError extends Error {
  override name = 'LocalContextTooSmallError'

  constructor(
    readonly contextTokens: number,
    readonly promptTokens: number,
  ) {
    super(
      `${TOO_LITTLE_CONTEXT} ${contextTokens} tokens of context on this computer, too few to write this recording's summary (${promptTokens} prompt tokens), so it was not written. The graphics card was probably busy with other work; try again when it has finished.`,
    )
  }
}

function toCount(value: number): number {
  return Number.isFinite(value) && value > 0 ? Math.floor(value) : 0
}
