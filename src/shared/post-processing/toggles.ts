/** What the language model can do to a finished transcript. */

/** Their places in a combined run. The two about filler words exclude each other; a translation comes last. */
const QWEN3_TOGGLE_ORDER = {
  auto_punctuation: 1,
  text_formatting: 2,
  filler_words_remove: 3,
  filler_words_keep: 3,
  pii_redaction: 4,
  profanity_filter: 5,
  translation: 6,
} as const

export type Qwen3Toggle = keyof typeof QWEN3_TOGGLE_ORDER

export const QWEN3_TOGGLES = Object.keys(QWEN3_TOGGLE_ORDER) as Qwen3Toggle[]

/** The chosen toggles in the order in which the model is given them. A translation needs its target. */
export function resolveToggleSet(toggles: Qwen3Toggle[], options: { targetLanguage?: string | null }): Qwen3Toggle[] {
  return QWEN3_TOGGLES.filter((toggle) => {
    if (!toggles.includes(toggle)) return false
    if (toggle === 'filler_words_keep') return !toggles.includes('filler_words_remove')
    return toggle !== 'translation' || Boolean(options.targetLanguage?.trim())
  })
}
