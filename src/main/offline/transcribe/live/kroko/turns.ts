import { randomUUID } from 'node:crypto'
import type { Utterance } from '@node/speech/kroko/protocol'
import type { WhisperStreamingBeginEvent, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'

/** Makes turns of utterances. Each takes two orders: an even one for its final text, and the next for its partials. */
export class UtteranceTurns {
  #order = 0
  #partialTurnId = randomUUID()

  constructor(private readonly begin: WhisperStreamingBeginEvent) {}

  partial({ text, start, end }: Utterance): WhisperStreamingTurnEvent {
    return {
      sessionId: this.begin.sessionId,
      turn_order: this.#order + 1,
      turn_id: this.#partialTurnId,
      start,
      end,
      transcript: text,
      end_of_turn: false,
      is_partial: true,
      partial_final_text: '',
      partial_unfinal_text: text,
    }
  }

  /** The committed turn, then the empty partial that clears the tentative line. */
  final({ text, start, end }: Utterance): WhisperStreamingTurnEvent[] {
    const committed = {
      sessionId: this.begin.sessionId,
      turn_order: this.#order,
      turn_id: `${this.begin.id}-c${this.#order}`,
      start,
      end,
      transcript: text,
      end_of_turn: true,
      is_partial: false,
    }
    this.#partialTurnId = randomUUID()
    const cleared = this.partial({ text: '', start: end, end })
    this.#order += 2
    return [committed, cleared]
  }
}
