/*
 * Translates recordings in the background with a queue that lives in the database, not in memory.
 * Adding a translation stores it as queued and wakes a serial worker, which takes the oldest one
 * that is queued or running until none is left. The job changes its turns in place and saves them
 * under the id of the translation, so a row that was replaced or deleted takes no more writes and
 * the job ends.
 */
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { SerialWork } from '@cloud/store/serial-work'
import type { Store } from '@cloud/store/store'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import { translateSegmentsWithQwen3 } from '@shared/translation/translate-segments'
import {
  findOldestOpenTranslation,
  findTranslation,
  type StoredTranslation,
  type StoredTurn,
  saveTranslation,
  turnsOf,
  updateTurns,
} from './translations'

/** Translates one recording at a time, turn by turn. After a restart it goes on where it was. */
export class TranslationQueue {
  /**
   * Shared by the running job and cancelIfDeleted. Its own controller lets one job end while the
   * worker goes on with the next.
   */
  #current: { translation: StoredTranslation; removed: AbortController } | null = null
  readonly #work = new SerialWork('translations', async (stopped) => {
    const next = findOldestOpenTranslation(this.store)
    if (next) await this.#translate(next, stopped)
    return next !== undefined
  })

  constructor(
    private readonly store: Store,
    private readonly model: Pick<LanguageModel, 'of'>,
  ) {}

  /** May be called inside a transaction. A recording without words, or in a language that is unknown, gets none. */
  add(transcriptId: string, language: string): void {
    const code = qwen3LabelToBcp47Code(language)
    const turns = turnsOf(this.store, transcriptId)
    if (!code || turns.length === 0) return
    saveTranslation(this.store, { transcriptId, language: code, status: 'queued', turns, text: null })
    this.resume()
  }

  resume(): void {
    this.#work.resume()
  }

  /** Ends the running job if its translation is gone. */
  cancelIfDeleted(): void {
    if (!this.#current) return
    const { translation, removed } = this.#current
    const { id, transcriptId, language } = translation
    // Compares ids because saving again in the same language gives the row a new one. A replaced
    // translation ends the job just as a deleted one does.
    if (findTranslation(this.store, transcriptId, language)?.id !== id) removed.abort()
  }

  stop(): Promise<void> {
    return this.#work.stop()
  }

  async #translate(translation: StoredTranslation, stopped: AbortSignal): Promise<void> {
    const { store } = this
    const { id, userId, transcriptId, language } = translation
    const removed = new AbortController()
    this.#current = { translation, removed }
    const signal = AbortSignal.any([removed.signal, stopped])
    const turns = translation.turns ?? []
    const save = (status: StoredTranslation['status']) => {
      // After a stop nothing more is written, so the row keeps its open status and is found again
      // by the next run.
      if (!signal.aborted && !updateTurns(store, id, status, turns)) removed.abort()
    }
    save('running')

    const open = new Map<TranscriptSegment, StoredTurn>()
    for (const turn of turns) {
      const { start, end, speaker, source } = turn
      // Turns that have text from an earlier run are not sent again. The segment object itself is
      // the key, so onTranslated finds its turn by identity.
      if (turn.text === null) open.set({ start, end, speaker: speaker ?? undefined, text: source }, turn)
    }
    const { translationStatus, error } = await translateSegmentsWithQwen3({
      segments: [...open.keys()],
      sourceLanguage: translation.sourceLanguage,
      translateTo: language,
      signal,
      runBatch: ({ system, prompt, signal }) =>
        this.model.of(userId).write({ system, prompt, transcript: prompt }, signal),
      onTranslated(segment, text) {
        const turn = open.get(segment)
        // The turn is the same object as in the list, so the next save stores this text.
        if (turn) turn.text = text
      },
      onProgress: () => save('running'),
    })
    if (translationStatus === 'failed') {
      console.warn(`[Cloud] the translation of ${transcriptId} failed: ${error}`)
      save('failed')
    } else {
      // Better the words as they were said than a gap.
      for (const turn of turns) turn.text ??= turn.source
      save('ready')
    }
    this.#current = null
  }
}
