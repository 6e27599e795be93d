export type PromptCategory =
  | 'analysis'
  | 'writing'
  | 'explanation'
  | 'transformation'
  | 'extraction'
  | 'strategy'
  | 'technical'
  | 'creative'
  | 'research'
  | 'review'
  | 'other'

export interface Prompt {
  id: string
  /** What is typed after a slash: a-z, 0-9 and hyphens. */
  name: string
  displayName: string
  description: string | null
  category: PromptCategory | null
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
