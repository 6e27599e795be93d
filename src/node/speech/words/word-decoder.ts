import type { Seconds } from '@shared/time/durations'
import type { WhisperWord } from '../transcriber'
import type { DtwCounts } from './dtw'
import type { WindowBoundsSample } from './window-bounds'

/** Times are seconds from the start of the window. */
export interface ParsedWords {
  words: WhisperWord[]
  segmentEndTimes: Seconds[]
  /** Whole segments such as "[BLANK_AUDIO]". Normal for a silent window. */
  segmentAnnotationDropped: number
  wordsOutOfWindow: number
  wordsEndClamped: number
  outOfWindowSamples: WindowBoundsSample[]
  dtw: DtwCounts
}

export interface WordDecodeResult extends ParsedWords {
  /** The code that was used or detected; `auto` when the engine named none. */
  language: string
}

/** Turns one window of a live recording into timed words. A decoder serves one session. */
export interface WordDecoder {
  /** Rejects when the engine is missing. */
  load(modelPath: string): Promise<void>
  /**
   * The window is a 16 kHz mono 16-bit WAV. `prompt` never reaches whisper, where it feeds repetition loops. `language`
   * is any code or name; one that the engine does not know means: detect it.
   */
  decodeWindowWords(wavPath: string, prompt: string, language: string): Promise<WordDecodeResult>
  /** Makes a running decode reject with the code `CANCELLED`, and returns whether there was one. */
  cancel(): boolean
  unload(): Promise<void>
}
