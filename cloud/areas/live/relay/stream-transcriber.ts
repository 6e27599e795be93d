import type { RecognizedWord, Recognizer } from '@cloud/areas/speech/recognizer'
import { countEqualWords } from '@node/speech/agreement/seams'
import { joinWords } from '@node/speech/words/word-rules'
import { PCM_BYTES_PER_MS, type TurnFrame } from '@shared/cloud/relay'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { MINUTE, SECOND, toMilliseconds } from '@shared/time/durations'
import { middleOf } from '@shared/time/spans'
import { type Utterance, UtteranceSplitter } from './utterances'

/** An unfinished utterance is decoded again when it has grown by this much and the recognizer is free. */
const PREVIEW_STEP_BYTES = SECOND * PCM_BYTES_PER_MS
const MAX_DECODE_BYTES = 25 * SECOND * PCM_BYTES_PER_MS
const MAX_BACKLOG_BYTES = 3 * MINUTE * PCM_BYTES_PER_MS

interface TranscriberListener {
  /** `language` is the one that was spoken, where it is known. */
  onTurn(turn: TurnFrame, language: string | null): void
  onProgress(transcribedBytes: number): void
  /** The recognizer failed twice in a row, or is far behind. Nothing more is transcribed. */
  onFailure(error: unknown): void
}

/** Turns the sound of one stream into turns: one for each utterance, shown while it grows if the recognizer is fast. */
export class StreamTranscriber {
  receivedBytes = 0
  readonly #splitter = new UtteranceSplitter()
  readonly #waiting: Utterance[] = []
  #recognizer: Promise<Recognizer>
  #work: Promise<void> | null = null
  #turnOrder = 0
  #previewWords: RecognizedWord[] = []
  #previewedAtByte = 0
  #isClosed = false

  constructor(
    private readonly openRecognizer: () => Promise<Recognizer>,
    private readonly listener: TranscriberListener,
  ) {
    this.#recognizer = openRecognizer()
    this.#recognizer.catch((error) => this.#fail(error))
  }

  push(pcm: Buffer): void {
    this.receivedBytes += pcm.length
    this.#waiting.push(...this.#splitter.push(pcm))
    const backlog = this.receivedBytes - (this.#waiting[0]?.startByte ?? this.receivedBytes)
    if (backlog > MAX_BACKLOG_BYTES) this.#fail(new Error('The recognizer is too slow for live speech'))
    else void this.#startWork()
  }

  /** Ends the current turn. Resolves when all sound so far is transcribed, or after a failure. */
  async endTurn(): Promise<void> {
    this.#waiting.push(...this.#splitter.flush())
    do await this.#startWork()
    while (this.#waiting.length > 0 && !this.#isClosed)
  }

  async close(): Promise<void> {
    this.#isClosed = true
    await this.#closeRecognizer()
  }

  #startWork(): Promise<void> {
    this.#work ??= this.#transcribeAll()
      .catch((error) => this.#fail(error))
      .finally(() => {
        this.#work = null
      })
    return this.#work
  }

  async #transcribeAll(): Promise<void> {
    const { canDecodeRepeatedly } = await this.#recognizer
    while (!this.#isClosed) {
      const [complete, ...others] = this.#takeWaiting()
      const isPreviewDue = canDecodeRepeatedly && this.receivedBytes - this.#previewedAtByte >= PREVIEW_STEP_BYTES
      const unfinished = !complete && isPreviewDue && this.#splitter.peekSpeech()
      if (complete) await this.#finalize(complete, others)
      else if (unfinished) await this.#preview(unfinished)
      else return
    }
  }

  /** A recognizer that is behind catches up by decoding several utterances at once. */
  #takeWaiting(): Utterance[] {
    const start = this.#waiting[0]?.startByte ?? 0
    const end = this.#waiting.findIndex((next) => next.isSilent || endByteOf(next) - start > MAX_DECODE_BYTES)
    return this.#waiting.splice(0, end < 0 ? this.#waiting.length : Math.max(1, end))
  }

  async #finalize(first: Utterance, others: Utterance[]): Promise<void> {
    const all = [first, ...others]
    const pcm = Buffer.concat(all.map((utterance) => utterance.pcm))
    const { words, language } = first.isSilent ? { words: [], language: null } : await this.#decode(pcm)
    const middleByteOf = (word: RecognizedWord) => first.startByte + toMilliseconds(middleOf(word)) * PCM_BYTES_PER_MS
    for (const utterance of all) {
      const own = words.filter((word) => all.findLast(({ startByte }) => startByte <= middleByteOf(word)) === utterance)
      // An empty final turn takes back the words of its preview.
      if (own.length > 0 || this.#previewWords.length > 0) {
        this.listener.onTurn(toTurn(this.#turnOrder++, first, own, 'all'), language)
      }
      this.#previewWords = []
    }
    this.#previewedAtByte = first.startByte + pcm.length
    this.listener.onProgress(this.#previewedAtByte)
  }

  /** The words on which two decodes in a row agree count as settled. */
  async #preview(utterance: Utterance): Promise<void> {
    this.#previewedAtByte = this.receivedBytes
    const { words, language } = await this.#decode(utterance.pcm)
    const last = words.at(-1)
    if (!last) return
    const settledCount = countEqualWords(words, this.#previewWords)
    this.#previewWords = words
    this.listener.onTurn(toTurn(this.#turnOrder, utterance, words, settledCount), language)
    // The sound so far may end in the middle of the last word.
    this.listener.onProgress(utterance.startByte + toMilliseconds(last.start) * PCM_BYTES_PER_MS)
  }

  /** An engine that crashed is started again, once for each decode. */
  async #decode(pcm: Buffer) {
    try {
      return await (await this.#recognizer).decode(pcm)
    } catch (error) {
      await this.#closeRecognizer()
      if (this.#isClosed) throw error
      console.warn('[Relay] Restarting the recognizer:', error)
      this.#recognizer = this.openRecognizer()
      return (await this.#recognizer).decode(pcm)
    }
  }

  #closeRecognizer(): Promise<void> {
    return this.#recognizer.then((recognizer) => recognizer.close()).catch(() => {})
  }

  #fail(error: unknown): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.listener.onFailure(error)
  }
}

function endByteOf({ startByte, pcm }: Utterance): number {
  return startByte + pcm.length
}

function toTurn(order: number, { startByte }: Utterance, words: RecognizedWord[], settled: number | 'all'): TurnFrame {
  const startMs = Math.round(startByte / PCM_BYTES_PER_MS)
  const isFinal = settled === 'all'
  return {
    type: 'Turn',
    turn_order: order,
    end_of_turn: isFinal,
    turn_is_formatted: isFinal,
    transcript: joinWords(words),
    speaker_label: UNKNOWN_SPEAKER,
    words: words.map(({ start, end, text, confidence }, index) => ({
      start: startMs + toMilliseconds(start),
      end: startMs + toMilliseconds(end),
      text: text.trim(),
      confidence,
      word_is_final: isFinal || index < settled,
    })),
  }
}
