/*
 * Describes the changes that can be picked, pairing a toggle with the word keys of its label and
 * hint, and works out the next selection when one is clicked. The selection itself is held by the
 * caller, who passes it in and gets a new array back.
 */
import type { MessageKey } from '@renderer/lib/i18n'
import type { Qwen3Toggle } from '@shared/post-processing/toggles'
import type { applyWords } from './words'

type Word = MessageKey<typeof applyWords>

export interface PostProcessingAction {
  toggle: Qwen3Toggle
  label: Word
  hint: Word
}

export const FORMAT_ACTIONS: PostProcessingAction[] = [
  { toggle: 'auto_punctuation', label: 'txPostAutoPunctuation', hint: 'txPostAutoPunctuationHint' },
  { toggle: 'text_formatting', label: 'txPostTextFormatting', hint: 'txPostTextFormattingHint' },
  { toggle: 'filler_words_remove', label: 'txPostFillerRemove', hint: 'txPostFillerRemoveHint' },
  { toggle: 'filler_words_keep', label: 'txPostFillerKeep', hint: 'txPostFillerKeepHint' },
]

export const PRIVACY_ACTIONS: PostProcessingAction[] = [
  { toggle: 'pii_redaction', label: 'txPostPii', hint: 'txPostPiiHint' },
  { toggle: 'profanity_filter', label: 'txPostProfanity', hint: 'txPostProfanityHint' },
]

export const TRANSLATE_ACTION: PostProcessingAction = {
  toggle: 'translation',
  label: 'txPostTranslate',
  hint: 'txPostTranslateHint',
}

/**
 * Both directions are listed, since the lookup goes only from the toggle being picked.
 */
const OPPOSITES: Partial<Record<Qwen3Toggle, Qwen3Toggle>> = {
  filler_words_remove: 'filler_words_keep',
  filler_words_keep: 'filler_words_remove',
}

/** Picks an action, or drops it. */
export function toggleAction(selected: readonly Qwen3Toggle[], toggle: Qwen3Toggle): Qwen3Toggle[] {
  if (selected.includes(toggle)) return selected.filter((each) => each !== toggle)
  // Picking `filler_words_remove` in `['translation', 'filler_words_keep']` gives `['translation',
  // 'filler_words_remove']`. A toggle without an opposite pushes nothing out.
  return [...selected.filter((each) => each !== OPPOSITES[toggle]), toggle]
}
