import type { SummaryBlueprint } from '../summary/blueprint'

/** `POST /meetings/enhance-inline`. Text only, and no id: the service keeps nothing of it. */
export interface InlineSummaryRequest {
  transcriptText: string
  meetingTitle?: string
  blueprint?: SummaryBlueprint | null
}

/** In the format of the combined summary. */
export interface InlineSummaryReply {
  enhancedMarkdown: string
}

/** Stands for the model of a summary on this computer that the cloud wrote. */
export const CLOUD_MODEL_ID = 'cloud'

/** The code of the refusal by a service that has no language model. */
export const NO_LANGUAGE_MODEL = 'AI_UNAVAILABLE'

/** Comes before a model's name where a page lists it beside the models of the computer. */
export const GATEWAY_MODEL_PREFIX = 'qv-'

export interface AiProvider {
  providerId?: string
  id?: string
  availableModels?: string[]
  defaultModel?: string
}

/** `GET /ai/providers` */
export interface AiProvidersReply {
  providers?: AiProvider[]
  /** What the account has chosen with `PATCH /ai/preferences`, or else the service's own choice. */
  defaultProviderId?: string
  defaultModel?: string
  chatTierModels?: { fast?: string; thorough?: string }
}

/** What `POST /meetings/coverage-map` replies in place of an answer when the model has more urgent work. */
export interface SkippedScanReply {
  /** The reason. */
  skipped: string
  /** In seconds. */
  retryAfter?: number
}
