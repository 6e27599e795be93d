import { statSync } from 'node:fs'
import { parse } from 'node:path'
import { dropRunawayRepeats } from '@node/speech/repetition'
import { WarmServerWordDecoder } from '@node/speech/server/server-word-decoder'
import type { Seconds } from '@shared/time/durations'
import type { SpeechEngine } from './engine'

/** Larger models take seconds for any window on a processor. */
const LARGEST_QUICK_MODEL_BYTES = 1e9

interface WhisperOptions {
  program: string
  model: string
  /** A code that whisper knows, or `auto`. */
  language: string
  threadCount: number
  isLive: boolean
}

/** A large model on few cores may need minutes for a window, and nobody waits for the words of a file. */
const FILE_WINDOW_LIMIT: Seconds = 600

export function whisperName(model: string): string {
  const { name } = parse(model)
  return name.startsWith('whisper') ? name : `whisper-${name}`
}

export function createWhisper({ program, model, language, threadCount, isLive }: WhisperOptions): SpeechEngine {
  const readTimeoutSetting = () => (isLive ? null : String(FILE_WINDOW_LIMIT))
  const decoder = new WarmServerWordDecoder({ serverPath: program, threadCount, readTimeoutSetting })
  return {
    name: whisperName(model),
    canDecodeRepeatedly: statSync(model).size <= LARGEST_QUICK_MODEL_BYTES,
    start: () => decoder.load(model),
    async decodeFile(wavPath) {
      const result = await decoder.decodeWindowWords(wavPath, '', language)
      return {
        words: dropRunawayRepeats([], result.words).kept,
        language: result.language === 'auto' ? null : result.language,
      }
    },
    stop() {
      decoder.cancel()
      return decoder.unload()
    },
  }
}
