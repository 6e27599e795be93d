export const PROMPT_CATEGORIES = [
  'analysis',
  'writing',
  'explanation',
  'transformation',
  'extraction',
  'strategy',
  'technical',
  'creative',
  'research',
  'review',
  'other',
] as const

export type PromptCategory = (typeof PROMPT_CATEGORIES)[number]

export const PROMPT_NAME_MAX = 30
export const PROMPT_NAME = /^[a-z0-9-]+$/

export interface Prompt {
  id: string
  /** What is typed after a slash: a-z, 0-9 and hyphens. */
  name: string
  displayName: string
  description: string | null
  category: string | null
  tags: string[]
  role: string | null
  context: string | null
  task: string
  inputPlaceholder: string
  outputFormat: string | null
  constraints: string | null
  templateRaw: string
  isFavorite: boolean
  isSystem: boolean
  usageCount: number
  lastUsedAt: string | null
  createdAt: string
  updatedAt: string
}

/** `GET /prompts?category&favorites=true&search` */
export interface PromptsReply {
  prompts: Prompt[]
}

/** `GET`, `POST` and `PATCH /prompts/:id`, and `POST /prompts` */
export interface PromptReply {
  prompt: Prompt
}

/** `POST /prompts`. `PATCH` takes some of the fields: an empty text or list clears one. */
export interface PromptCreateInput {
  name: string
  displayName: string
  description?: string
  category?: string
  tags?: string[]
  isFavorite?: boolean
  role?: string
  context?: string
  task: string
  outputFormat?: string
  constraints?: string
  templateRaw: string
}

/** `POST /prompts/seed` adds the starter prompts whose names are free. */
export interface PromptsSeeded {
  created: number
}

export type PromptExportItem = PromptCreateInput

/** `GET /prompts/export`. Every prompt has a `task` and a `templateRaw`, whichever of the two it was written in. */
export interface PromptExportData {
  exportedAt: string
  prompts: PromptExportItem[]
}

/** What becomes of a prompt whose name is taken: `merge` keeps the one that is there, `replace` takes the new one. */
export type ImportMode = 'merge' | 'replace'

/** `POST /prompts/import` with `prompts` and `mode` */
export interface ImportResult {
  imported: number
  skipped: number
  total: number
}

/** `POST /prompts/wizard` with the rough `prompt` and a `model` */
export interface PromptWizardReply {
  structured: PromptParts & { name: string; displayName: string }
  suggestions: string[]
}

/** The structured parts of a prompt. */
export interface PromptParts {
  role?: string
  context?: string
  task?: string
  outputFormat?: string
  constraints?: string
}
