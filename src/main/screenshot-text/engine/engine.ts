/** The text recognition of the operating system. */

export interface RecognisedText {
  text: string
  /** As the system names it, such as "en-GB". */
  language: string | null
}

export interface OcrEngine {
  kind: string
  /** Takes the bytes of an image file. */
  recognize(image: Uint8Array): Promise<RecognisedText>
  /** Ends the program that it runs. Images that are being read fail. */
  stop(): void
}

/** Reading text will not work on this computer, at least until the next start. */
export class OcrUnavailableError extends Error {
  override name = 'OcrUnavailableError'

  constructor(
    /** `no_language`: the system knows the letters of none of the person's languages. */
    readonly reason: 'no_language' | 'failed',
    message: string,
  ) {
    super(message)
  }
}
