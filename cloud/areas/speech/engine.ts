import type { RecognizedSpeech, Recognizer } from './recognizer'

/** A recognizer's program. It decodes one WAV file at a time, and may keep files of its own beside it. */
export interface SpeechEngine extends Pick<Recognizer, 'name' | 'canDecodeRepeatedly'> {
  start?(): Promise<void>
  decodeFile(wavPath: string): Promise<RecognizedSpeech>
  /** Also ends a decode that is running. */
  stop(): Promise<void>
}
