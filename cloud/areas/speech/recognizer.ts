import type { TimeSpan } from '@shared/time/spans'

/** Times count from the start of the sound that was given. */
export interface RecognizedWord extends TimeSpan {
  text: string
  confidence?: number
}

export interface RecognizedSpeech {
  words: RecognizedWord[]
  /** The code that was asked for or detected. */
  language: string | null
}

/** A loaded speech engine for one recording. Calls run one after the other. */
export interface Recognizer {
  /** For the transcript: "pocketsphinx", or "whisper" and its model. */
  readonly name: string
  /** False when a decode takes so long that the same sound should be decoded once only, at a pause. */
  readonly canDecodeRepeatedly: boolean
  /** Takes up to 30 s of 16 kHz mono 16-bit PCM. Silence gives no words. */
  decode(pcm: Uint8Array): Promise<RecognizedSpeech>
  /** Also ends a decode that is running. */
  close(): Promise<void>
}

/** A language is a code or a name; null or `auto` has it detected. */
export interface Speech {
  /** The name that a recognizer for this language would have. Throws a `Refusal` that says what to install. */
  nameFor(language: string | null): string
  /**
   * Rejects like `nameFor`, and when the engine does not start. The caller closes it. `isLive`: somebody waits for the
   * words, so a stretch that takes long is given up.
   */
  open(language: string | null, options?: { isLive?: boolean }): Promise<Recognizer>
}
