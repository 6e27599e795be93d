/** The names under which people see the models. They are the same in every language. */
import type { OfflineModelEntry } from '@shared/models/catalogue'
import { streamingAsrLanguage } from '@shared/models/speech-models'

const TIER_WORD: Partial<Record<string, string>> = { lite: 'Lite', standard: 'Standard', quality: 'Quality' }

const DISPLAY_NAMES: Partial<Record<string, string>> = {
  'whisper-small': 'Quorvel Small',
  'whisper-large-v3-turbo': 'Quorvel Standard',
  'whisper-large-v3': 'Quorvel Large',
  'whisper-large': 'Quorvel Large',
  'whisper-edda-v0.2-da': 'Quorvel Danish',
  'pyannote-segmentation-3.0': 'Quorvel Speaker Turns',
  'nemo-titanet-small-en': 'Quorvel Voices Standard',
  '3dspeaker-campplus-zh-en': 'Quorvel Voices Bilingual',
  'nemo-speakernet-en': 'Quorvel Voices Classic',
  'qwen3-0.6b-q8': 'Quorvel LLM Small',
  'qwen3.5-2b-ud-q2-k-xl': 'Quorvel LLM Small',
  'qwen3-4b-q4-k-m': 'Quorvel LLM Medium',
  'qwen3.5-4b-ud-q4-k-xl': 'Quorvel LLM Medium',
  'qwen3.5-9b-ud-q4-k-xl': 'Quorvel LLM Large',
  'qwen3.5-27b-ud-q4-k-xl': 'Quorvel LLM XL',
  'qwen3.8-27b-ud-q4-k-xl': 'Quorvel LLM XL',
}

/** Also takes a value of the AI model setting. An unknown id is returned as it is. */
export function formatModelDisplayName(modelId: string): string {
  const streamingLanguage = streamingAsrLanguage(modelId)
  if (streamingLanguage) return `Quorvel Live Captions ${streamingLanguage.toUpperCase()}`
  return DISPLAY_NAMES[modelId.replace(/^local-/, '')] ?? modelId
}

/** The word that tells a model from the others of its kind, such as "Lite" or "XL". */
export function modelVariant({ id, kind, preset_tier }: OfflineModelEntry): string {
  const brandWord = kind === 'transcription' ? undefined : DISPLAY_NAMES[id]?.replace(/^Quorvel (LLM )?/, '')
  return brandWord ?? TIER_WORD[preset_tier] ?? 'Standard'
}

/** The makers and the licence of a model, such as "OpenAI Whisper (MIT)". */
export function getModelAttribution({ attribution, license }: OfflineModelEntry): string {
  return `${attribution} (${license})`
}
