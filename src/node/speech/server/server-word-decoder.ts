import { AppError } from '@shared/errors'
import { engineLanguage } from '../language'
import { durationSecondsFromWav } from '../window-wav'
import { parseWhisperServerWords } from '../words/parse-words'
import type { WordDecodeResult, WordDecoder } from '../words/word-decoder'
import { parseWhisperVerboseJsonLanguage } from './verbose-json'
import { type WarmServerOptions, WarmWhisperServerTranscriber } from './warm-server'

interface ServerWordDecoderOptions extends Omit<WarmServerOptions, 'fastGreedyDecode' | 'vadModelPath' | 'dtwPreset'> {
  /** Asked once, at `load`: the time base must not change under the agreement. */
  chooseDtwPreset?(modelPath: string): string | null
}

/** Decodes windows on a warm `whisper-server`, whose errors reach the caller unchanged. */
export class WarmServerWordDecoder implements WordDecoder {
  #server: WarmWhisperServerTranscriber | null = null

  constructor(private readonly options: ServerWordDecoderOptions) {}

  load(modelPath: string): Promise<void> {
    const dtwPreset = this.options.chooseDtwPreset?.(modelPath)
    // Greedy, because the agreement of two decodes gives the accuracy that a wide beam would.
    this.#server = new WarmWhisperServerTranscriber({ ...this.options, fastGreedyDecode: true, dtwPreset })
    return this.#server.load(modelPath)
  }

  async decodeWindowWords(wavPath: string, _prompt: string, language: string): Promise<WordDecodeResult> {
    if (!this.#server) throw new AppError('NO_MODEL', 'load() must be called before a window is decoded')
    const json = await this.#server.postInferenceVerboseJson(wavPath, language)
    return {
      ...parseWhisperServerWords(json, await durationSecondsFromWav(wavPath)),
      language: engineLanguage(parseWhisperVerboseJsonLanguage(json) ?? language),
    }
  }

  cancel(): boolean {
    return this.#server?.cancel() ?? false
  }

  async unload(): Promise<void> {
    await this.#server?.unload()
  }
}
