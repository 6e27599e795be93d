import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import type { DeviceLiveSegment } from '@shared/recordings/live-segment'
import type { Seconds } from '@shared/time/durations'

const UTTERANCE_GAP_SEC: Seconds = 1.5
const MAX_UTTERANCE_SEC: Seconds = 30
const MAX_UTTERANCE_WORDS = 50

/** A quarter of an hour without a pause. Captions are made from all of it at each change. */
const MAX_JOINED_LINES = 40

type Batch = WhisperStreamingTurnEvent

/** The key by which a batch that is sent again is recognised. */
export function batchKey({ turn_id, turn_order }: Batch): string {
  return turn_id ?? `#${turn_order}`
}

/** The line that is being spoken. It keeps the identity of its first batch, so that an upsert replaces it as it grows. */
export class Utterance {
  speaker: string | undefined
  /** The text of each batch, in order. */
  readonly #pieces = new Map<string, string>()
  #openUtteranceEnd: Seconds

  constructor(
    readonly first: Batch,
    private readonly lineId: string,
    private readonly isContinuation = false,
  ) {
    this.#openUtteranceEnd = first.start
    this.absorb(first)
  }

  get batchKeys(): Iterable<string> {
    return this.#pieces.keys()
  }

  holds(batch: Batch): boolean {
    return this.#pieces.has(batchKey(batch))
  }

  /** Whether words at this time follow the line without a silence. */
  isContinuedAt(start: Seconds): boolean {
    return start >= this.first.start && start - this.#openUtteranceEnd <= UTTERANCE_GAP_SEC
  }

  /** Punctuation is no boundary: the engine puts a full stop wherever it has got to, in mid-sentence too. */
  accepts({ start, end, transcript, speaker }: Batch): boolean {
    const isOtherVoice = Boolean(speaker && this.speaker) && speaker !== this.speaker
    return (
      this.isContinuedAt(start) &&
      !isOtherVoice &&
      end - this.first.start <= MAX_UTTERANCE_SEC &&
      `${this.#text} ${transcript.trim()}`.split(/\s+/).length <= MAX_UTTERANCE_WORDS
    )
  }

  /** Appends a new batch, and replaces the text of one that it holds. */
  absorb(batch: Batch): void {
    this.#pieces.set(batchKey(batch), batch.transcript.trim())
    this.#openUtteranceEnd = Math.max(this.#openUtteranceEnd, batch.end)
    this.speaker ??= batch.speaker
  }

  renderOpenUtterance(): DeviceLiveSegment {
    const { speaker, lineId, isContinuation } = this
    const line = { ...toSegment(this.first), end: this.#openUtteranceEnd, text: this.#text, speaker, lineId }
    return isContinuation ? { ...line, isContinuation } : line
  }

  get #text(): string {
    return [...this.#pieces.values()].join(' ')
  }
}

export function toSegment({ start, end, transcript, turn_order, turn_id }: Batch): DeviceLiveSegment {
  return {
    start,
    end: Math.max(start, end),
    text: transcript,
    turnOrder: turn_order,
    turnId: turn_id,
    isFormatted: true,
  }
}

/** The lines for captions, where words that were shown in a line stay in it: whoever reads them would lose their place. */
export function joinContinuations(lines: readonly DeviceLiveSegment[]): DeviceLiveSegment[] {
  const joined: DeviceLiveSegment[] = []
  let count = 0
  for (const line of lines) {
    const last = joined.at(-1)
    if (last && count < MAX_JOINED_LINES && continues(line, last)) {
      const { start, lineId, speaker = line.speaker } = last
      joined[joined.length - 1] = { ...line, start, lineId, speaker, text: `${last.text} ${line.text}` }
      count++
    } else {
      joined.push(line)
      count = 1
    }
  }
  return joined
}

/** A marker has no identity, and stands alone. */
function continues({ isContinuation, start, speaker }: DeviceLiveSegment, before: DeviceLiveSegment): boolean {
  const isOtherVoice = Boolean(before.speaker && speaker) && before.speaker !== speaker
  return !!isContinuation && !!before.lineId && start >= before.start && !isOtherVoice
}
