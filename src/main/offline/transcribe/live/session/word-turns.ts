import type { AgreementWord } from '@node/speech/agreement/seams'
import { untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { endsSentence } from '@shared/text/sentences'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import type { PathContext } from './live-path'

const MIN_PAUSE_SEC: Seconds = 0.7
/** A slow computer commits many seconds at once. */
const MAX_TURN_SEC: Seconds = 2

/** Makes turns of words. What is committed takes even orders, and the partial after it the next odd one. */
export class WordTurns {
  lastCommittedEndSec: Seconds = 0
  #lastCommittedStartSec: Seconds = 0
  #order = 0

  constructor(private readonly context: Pick<PathContext, 'sessionId' | 'onTurn'>) {}

  emitWords(committed: AgreementWord[], tentative: AgreementWord[]): void {
    for (const [index, words] of splitForSpeakers(committed).entries()) {
      if (index > 0) this.#order += 2
      this.#commit(textOf(words), this.#spanOf(words))
    }
    this.#endStep(tentative)
  }

  /** Says that `span`, as far as it lies after the committed words, has no text. */
  emitMarker(span: TimeSpan): void {
    const rest = { start: Math.max(span.start, this.lastCommittedEndSec), end: span.end }
    if (rest.end <= rest.start) return
    this.#commit(untranscribedMarker(rest), rest)
    this.#endStep([])
  }

  #commit(transcript: string, span: TimeSpan): void {
    // Two decodes stamp the same audio differently, and readers sort by the start.
    const start = Math.max(span.start, this.#lastCommittedStartSec)
    const end = Math.max(span.end, start)
    this.#lastCommittedStartSec = start
    this.lastCommittedEndSec = Math.max(this.lastCommittedEndSec, end)
    const turn_id = `${this.context.sessionId}-c${this.#order}`
    this.context.onTurn({
      turn_order: this.#order,
      turn_id,
      start,
      end,
      transcript,
      end_of_turn: true,
      is_partial: false,
    })
  }

  #endStep(tentative: AgreementWord[]): void {
    const transcript = textOf(tentative)
    this.context.onTurn({
      turn_order: this.#order + 1,
      turn_id: `${this.context.sessionId}-partial`,
      ...this.#spanOf(tentative),
      transcript,
      end_of_turn: false,
      is_partial: true,
      partial_final_text: '',
      partial_unfinal_text: transcript,
    })
    this.#order += 2
  }

  #spanOf(words: AgreementWord[]): TimeSpan {
    return { start: words[0]?.start ?? this.lastCommittedEndSec, end: words.at(-1)?.end ?? this.lastCommittedEndSec }
  }
}

/** A turn has one speaker, and somebody else may speak after a pause, after a sentence, or at any time. */
function splitForSpeakers(words: AgreementWord[]): AgreementWord[][] {
  const runs: AgreementWord[][] = []
  for (const word of words) {
    const run = runs.at(-1)
    const [first, last] = [run?.[0], run?.at(-1)]
    const isPause = !first || !last || word.start - last.end >= MIN_PAUSE_SEC
    if (isPause || endsSentence(last.text) || word.end - first.start > MAX_TURN_SEC) runs.push([word])
    else run?.push(word)
  }
  return runs
}

function textOf(words: AgreementWord[]): string {
  return words.map(({ text }) => text).join(' ')
}
