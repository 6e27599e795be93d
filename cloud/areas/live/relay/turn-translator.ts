import type { UserLanguageModel } from '@cloud/areas/ai/language-model'
import { engineLanguage } from '@node/speech/language'
import type { TranslationFrame, TurnFrame } from '@shared/cloud/relay'
import { errorMessage } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import { parseTranslationsResponse } from '@shared/translation/parse-answer'
import { buildBatchPrompt, buildSystemPrompt } from '@shared/translation/prompt'

/** A caption that comes minutes late helps nobody, so a slow model skips the older turns. */
const MAX_WAITING_TURNS = 3

/** Translates the final turns of one stream, one at a time. */
export class TurnTranslator {
  #waiting: { turn: TurnFrame; language: string | null }[] = []
  #isBusy = false
  readonly #closed = new AbortController()

  /** `getTarget` returns null while translation is off. */
  constructor(
    private readonly model: Pick<UserLanguageModel, 'write'>,
    private readonly getTarget: () => string | null,
    private readonly send: (frame: TranslationFrame) => void,
  ) {}

  add(turn: TurnFrame, language: string | null): void {
    if (!turn.transcript || this.#closed.signal.aborted) return
    // In a call in two languages, some of it is in the target language already.
    if (language && engineLanguage(language) === engineLanguage(this.getTarget())) return
    this.#waiting = [...this.#waiting, { turn, language }].slice(-MAX_WAITING_TURNS)
    if (!this.#isBusy) void this.#translateAll()
  }

  close(): void {
    this.#waiting = []
    this.#closed.abort()
  }

  async #translateAll(): Promise<void> {
    this.#isBusy = true
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      await this.#translate(next.turn, next.language).catch((error) => {
        if (!this.#closed.signal.aborted) console.warn('[Relay] A turn was not translated:', errorMessage(error))
      })
    }
    this.#isBusy = false
  }

  async #translate({ transcript: text, turn_order }: TurnFrame, language: string | null): Promise<void> {
    const target = this.getTarget()
    if (!target) return
    const transcript = buildBatchPrompt([{ start: 0, end: 0, text }])
    const prompt = `${buildSystemPrompt(language, target)}\n\n${transcript}`
    const signal = AbortSignal.any([this.#closed.signal, AbortSignal.timeout(MINUTE)])
    const answer = parseTranslationsResponse(await this.model.write({ prompt, transcript }, signal))
    const translated = answer?.translations[0]?.translated_text
    if (!translated) throw new Error('The answer holds no translation')
    if (this.getTarget() === target) this.send({ type: 'Translation', final_text: translated, turn_order })
  }
}
