import type { WordDecodeResult, WordDecoder } from '@node/speech/words/word-decoder'
import { AppError, cancelledError } from '@shared/errors'
import { withWavFile } from './with-wav-file'

/** Hands windows to a word decoder as files, one at a time, and can get away from a decoder that never answers. */
export class WindowDecoder {
  #count = 0
  #isCancelled = false
  #isAbandoned = false
  #rejectRunning: ((error: Error) => void) | undefined

  constructor(
    private readonly decoder: WordDecoder,
    private readonly folder: string,
  ) {}

  decode(pcm: Int16Array, prompt: string, language: string): Promise<WordDecodeResult> {
    if (this.#isAbandoned) return Promise.reject(noAnswer())
    this.#isCancelled = false
    const decoding = withWavFile({ folder: this.folder, name: 'window', index: this.#count++ }, pcm, (path) => {
      this.#throwIfCancelled()
      return this.decoder.decodeWindowWords(path, prompt, language)
    })
    return new Promise((resolve, reject) => {
      this.#rejectRunning = reject
      decoding
        .then((result) => {
          this.#throwIfCancelled()
          resolve(result)
        })
        .catch(reject)
    })
  }

  /** The running decode rejects once the engine has let go of it, even if it had a result. */
  cancel(): void {
    this.#isCancelled = true
    this.decoder.cancel()
  }

  /** The running decode rejects at once, and so does every later one. */
  abandon(): void {
    this.cancel()
    this.#isAbandoned = true
    this.#rejectRunning?.(noAnswer())
  }

  unload(): Promise<void> {
    this.abandon()
    return this.decoder.unload()
  }

  #throwIfCancelled(): void {
    if (this.#isCancelled) throw cancelledError()
  }
}

function noAnswer(): AppError {
  return new AppError('TIMEOUT', 'The speech engine did not answer in time')
}
