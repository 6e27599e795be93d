/** Ends a generation that has stalled or runs too long. */
import { PAST_TIME_LIMIT } from '@shared/failure-texts'
import { MINUTE, SECOND } from '@shared/time/durations'

const GENERATION_MAX_MS = 30 * MINUTE
/** A large model on a slow processor needs about 100 s for one slice of the prompt. */
const INTER_TOKEN_TIMEOUT_MS = 3 * MINUTE
/** The first output may have to wait for the model to load. */
const FIRST_TOKEN_TIMEOUT_FLOOR_MS = 4 * MINUTE
const FIRST_TOKEN_TIMEOUT_CEILING_MS = 10 * MINUTE
const CHARS_PER_TOKEN_ESTIMATE = 4

const SLOWEST_MS_PER_PROMPT_TOKEN = 50
const TICK_MS = SECOND
/** A longer gap between two ticks means that the computer slept, which must not count as a stall. */
const LONGEST_TICK_MS = 5 * SECOND

type GenerationTimeoutReason = 'stalled' | 'exceeded'

interface GenerationBudgets {
  firstTokenMs: number
  interTokenMs: number
  maxMs: number
}

interface GenerationWatchdog {
  start(): void
  /** Call it for every heartbeat of the generation. */
  beat(): void
  stop(): void
}

/** The queue takes an error that mentions an abort for a cancellation, so this one never does. */
export class LlmGenerationTimeoutError extends Error {
  override name = 'LlmGenerationTimeoutError'

  constructor(
    readonly reason: GenerationTimeoutReason,
    readonly budgetMs: number,
    readonly elapsedMs: number,
    detail: string,
  ) {
    const elapsed = Math.round(elapsedMs / SECOND)
    super(
      reason === 'stalled'
        ? `local LLM produced no output for ${Math.round(budgetMs / SECOND)}s (${elapsed}s into the request) -- the engine has stopped responding. ${detail}`
        : `${PAST_TIME_LIMIT} ${Math.round(budgetMs / MINUTE)} minute ceiling (${elapsed}s elapsed) and was stopped. ${detail}`,
    )
  }
}

export function resolveGenerationWatchdog(promptChars: number): GenerationBudgets {
  const readingMs = Math.ceil(promptChars / CHARS_PER_TOKEN_ESTIMATE) * SLOWEST_MS_PER_PROMPT_TOKEN
  return {
    firstTokenMs: Math.min(FIRST_TOKEN_TIMEOUT_CEILING_MS, Math.max(FIRST_TOKEN_TIMEOUT_FLOOR_MS, readingMs)),
    interTokenMs: INTER_TOKEN_TIMEOUT_MS,
    maxMs: GENERATION_MAX_MS,
  }
}

/** Calls `onFire` at most once. Only the time in which the computer is awake counts. */
export function createGenerationWatchdog(
  budgets: GenerationBudgets,
  onFire: (reason: GenerationTimeoutReason, budgetMs: number, elapsedMs: number) => void,
): GenerationWatchdog {
  let timer: NodeJS.Timeout | undefined
  let lastTickAt = 0
  let elapsedMs = 0
  let lastBeatMs: number | null = null

  const stop = () => clearInterval(timer)
  const fire = (reason: GenerationTimeoutReason, budgetMs: number) => {
    stop()
    onFire(reason, budgetMs, elapsedMs)
  }
  const tick = () => {
    const time = Date.now()
    elapsedMs += Math.min(LONGEST_TICK_MS, Math.max(0, time - lastTickAt))
    lastTickAt = time
    const silenceBudgetMs = lastBeatMs === null ? budgets.firstTokenMs : budgets.interTokenMs
    if (elapsedMs >= budgets.maxMs) fire('exceeded', budgets.maxMs)
    else if (elapsedMs - (lastBeatMs ?? 0) >= silenceBudgetMs) fire('stalled', silenceBudgetMs)
  }

  return {
    start() {
      stop()
      lastTickAt = Date.now()
      timer = setInterval(tick, TICK_MS).unref()
    },
    beat() {
      lastBeatMs = elapsedMs
    },
    stop,
  }
}
