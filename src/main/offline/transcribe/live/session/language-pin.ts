import { createLogger } from '@node/log'
import type { WordDecodeResult } from '@node/speech/words/word-decoder'

const log = createLogger('WhisperStreamingService')

/** Whisper guesses wildly on fewer words. */
const MIN_WORDS_TO_COUNT = 6

/** Settles on a language once two windows in a row were heard in it. Detecting it for each window is slower, and wavers. */
export class LanguagePin {
  #candidate: string | undefined

  constructor(public language: string | undefined) {}

  note({ words, language }: Pick<WordDecodeResult, 'words' | 'language'>): void {
    if (this.language || words.length < MIN_WORDS_TO_COUNT || language === 'auto') return
    if (language === this.#candidate) {
      this.language = language
      log.info(`pinned the language ${language}`)
    }
    this.#candidate = language
  }
}
