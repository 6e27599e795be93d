import { type Suggestion, suggestionsHelper } from '@shared/live-ai/suggestions'
import type { HelperFailure } from './helper-run'
import type { ScanContext } from './meeting-context'
import { runHelper } from './run-helper'
import { LocalTimeoutBreaker } from './timeout-breaker'

export const MIN_SUGGESTION_TURNS = 3
/** Suggestions are about the latest minutes, and somebody waits for them. */
const TRANSCRIPT_TAIL_CHARS = 12_000

/** Lives as long as one meeting window. */
export class SuggestionsService {
  #last: Suggestion[] = []
  #inFlight: AbortController | null = null
  readonly #breaker = new LocalTimeoutBreaker('meeting.suggestions')

  constructor(
    private readonly getModelId: () => string | undefined,
    private readonly getContext: () => ScanContext,
    private readonly onSuggestions: (suggestions: Suggestion[]) => void,
  ) {}

  /** Never rejects: without a new list it resolves with the last one. It takes the place of a scan that still runs. */
  async scanNow(onFailure?: (failure: HelperFailure) => void): Promise<Suggestion[]> {
    const { transcriptTurnCount, meetingSessionId, transcriptText, ...facts } = this.getContext()
    if (transcriptTurnCount < MIN_SUGGESTION_TURNS || !transcriptText.trim()) return this.#last
    this.cancel()
    this.#inFlight = new AbortController()
    const { answer } = await runHelper(
      suggestionsHelper,
      { ...facts, transcriptText: transcriptText.slice(-TRANSCRIPT_TAIL_CHARS) },
      {
        recording: { meetingSessionId },
        modelId: this.getModelId(),
        signal: this.#inFlight.signal,
        cannotWait: true,
        breaker: this.#breaker,
        onFailure,
      },
    )
    if (answer) {
      this.#last = answer.suggestions
      this.onSuggestions(this.#last)
    }
    return this.#last
  }

  cancel(): void {
    this.#inFlight?.abort()
  }
}
