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

export type Qwen3ToggleMap = Partial<Record<Qwen3Toggle, boolean>>

export const QWEN3_TOGGLES = Object.keys(QWEN3_TOGGLE_ORDER) as Qwen3Toggle[]

/** The active toggles in the order in which the model is given them. A translation needs its target. */
export function resolveToggleSet(toggles: Qwen3ToggleMap, options: { targetLanguage?: string | null }): Qwen3Toggle[] {
  return QWEN3_TOGGLES.filter((toggle) => {
    if (!toggles[toggle]) return false
    if (toggle === 'filler_words_keep') return !toggles.filler_words_remove
    return toggle !== 'translation' || Boolean(options.targetLanguage?.trim())
  })
}
