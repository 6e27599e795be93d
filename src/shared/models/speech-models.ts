/** The kinds of speech models, told apart by their ids, and which one transcribes a file. */

export const DANISH_WHISPER_MODEL_ID = 'whisper-edda-v0.2-da'

/** Used instead of the general model when a file's language is explicitly theirs. */
export const LANGUAGE_WHISPER_MODELS: Readonly<Record<string, string>> = { da: DANISH_WHISPER_MODEL_ID }

export const STREAMING_ASR_PARTS = ['encoder', 'decoder', 'joiner', 'tokens'] as const
export type StreamingAsrPart = (typeof STREAMING_ASR_PARTS)[number]

/** The switch with which staff turn the streaming models on. */
export const KROKO_LIVE_SETTING_KEY = 'kroko_live_enabled'

const STREAMING_ID = /^kroko-([a-z]{2})-[a-z0-9.-]+$/

/** Returns null for every setting that means "detect". */
export function explicitLanguageCode(language: string | null | undefined): string | null {
  const setting = language?.trim().toLowerCase() ?? ''
  if (setting === 'danish' || setting === 'dansk') return 'da'
  return setting.match(/^([a-z]{2,3})(?:[-_]|$)/)?.[1] ?? null
}

export function languageWhisperModelId(language: string | null | undefined): string | null {
  return LANGUAGE_WHISPER_MODELS[explicitLanguageCode(language) ?? ''] ?? null
}

export function isLanguageWhisperModelId(modelId: string): boolean {
  return Object.values(LANGUAGE_WHISPER_MODELS).includes(modelId)
}

/** Decided by the id, since the catalogue may be out of reach. */
export function mayBeTranscriptionModel(modelId: string): boolean {
  return modelId.startsWith('whisper')
}

/** One for all languages. */
export function isGeneralSpeechModelId(modelId: string): boolean {
  return mayBeTranscriptionModel(modelId) && !isLanguageWhisperModelId(modelId)
}

/** The Danish model was trained without timestamps. */
export function whisperModelNeedsNoTimestamps(modelPath: string | null | undefined): boolean {
  return /edda[^\\/]*$/i.test(modelPath ?? '')
}

export function isStreamingAsrModelId(value: unknown): boolean {
  return typeof value === 'string' && STREAMING_ID.test(value)
}

export function krokoLiveEnabled(setting: string | null | undefined): boolean {
  return setting === 'true'
}

/** The catalogue id of one of a streaming model's four files. */
export function streamingAsrPartId(modelId: string, part: StreamingAsrPart): string {
  return part === 'encoder' ? modelId : `${modelId}-${part}`
}

export function streamingAsrLanguage(modelId: string): string | null {
  return modelId.match(STREAMING_ID)?.[1] ?? null
}

/** Which of the ready models to run. */
export interface SpeechModelChoices {
  /** The setting `offline_meeting_stt_model`. */
  liveSttModelId?: string | null
  /** The setting `offline_default_stt_model`. */
  batchSttModelId?: string | null
  /** Smallest first. */
  readyIds: readonly string[]
}

/** The model for files and full transcripts. */
export function resolveFileSttModel({ liveSttModelId, batchSttModelId, readyIds }: SpeechModelChoices): string | null {
  const ready = readyIds.filter(isGeneralSpeechModelId)
  return [batchSttModelId, liveSttModelId].find((id) => id && ready.includes(id)) ?? ready[0] ?? null
}
