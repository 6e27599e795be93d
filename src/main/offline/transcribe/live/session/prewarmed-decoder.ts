/*
 * Loads a decoder ahead of time, then either hands it to a start for the same model or unloads it.
 * `load` fills the single slot; `take`, `drop`, the expiry timer and a failed load empty it
 * through one shared step that stops the timer and notifies the holder. Once taken, the decoder
 * belongs to the caller and is no longer unloaded here.
 */
import { runInBackground } from '@main/background'
import { createLogger } from '@node/log'
import type { WordDecoder } from '@node/speech/words/word-decoder'
import { errorMessage } from '@shared/errors'
import type { Milliseconds } from '@shared/time/durations'

const log = createLogger('WhisperStreamingService')

interface Held {
  modelPath: string
  decoder: WordDecoder
  loaded: Promise<boolean>
  timer?: NodeJS.Timeout
  onRelease(): void
  isDropped: boolean
}

/** Holds at most one decoder that was loaded ahead of Start. Each `onRelease` is called exactly once. */
export class PrewarmedDecoder {
  #held: Held | null = null

  constructor(private readonly createDecoder: () => WordDecoder) {}

  /** Returns whether the decoder is loaded and was not dropped meanwhile. */
  async load(modelPath: string, ttlMs: Milliseconds, onRelease: () => void): Promise<boolean> {
    let held = this.#held
    // The slot keeps the first caller's callback, so a repeated request for the same model is
    // released at once and only renews the expiry.
    if (held?.modelPath === modelPath) onRelease()
    else {
      this.drop('another model')
      held = this.#hold(modelPath, onRelease)
    }
    clearTimeout(held.timer)
    held.timer = setTimeout(() => this.drop('expired'), ttlMs).unref()
    return (await held.loaded) && !held.isDropped
  }

  drop(reason: string): void {
    const held = this.#detach()
    if (!held) return
    held.isDropped = true
    // `loaded` never rejects, as a failure becomes false, so the unload also runs after a load
    // that failed.
    runInBackground('[WhisperStreamingService] unloading', () => held.loaded.then(() => held.decoder.unload()))
    log.info(`prewarmed decoder dropped (${reason})`)
  }

  /** Returns null unless a decoder for this model was held and has loaded. */
  async take(modelPath: string): Promise<WordDecoder | null> {
    if (this.#held?.modelPath !== modelPath) this.drop('start used another model')
    // Detached before the wait, so that neither the timer nor another `take` can reach the decoder
    // while it loads.
    const held = this.#detach()
    if (!held || !(await held.loaded)) return null
    log.info('start reused the prewarmed decoder')
    return held.decoder
  }

  #hold(modelPath: string, onRelease: () => void): Held {
    const decoder = this.createDecoder()
    const loaded = decoder.load(modelPath).then(
      () => true,
      (error: unknown) => {
        log.warn(`prewarm load failed (Start loads it as before): ${errorMessage(error)}`)
        // By now the slot may be empty or hold a later decoder, which must stay.
        if (this.#held?.decoder === decoder) this.drop('load failed')
        return false
      },
    )
    this.#held = { modelPath, decoder, loaded, onRelease, isDropped: false }
    return this.#held
  }

  #detach(): Held | null {
    const held = this.#held
    this.#held = null
    clearTimeout(held?.timer)
    held?.onRelease()
    return held
  }
}
