import type { PromptCategory, PromptsReply } from '@shared/cloud/prompts'
import { sendJson } from './client'
import { readList } from './lists'
import { apiPath, withQuery } from './path'

interface PromptFilter {
  category?: PromptCategory
  favorites?: boolean
  search?: string
}

export function listPrompts({ category, favorites, search }: PromptFilter = {}): Promise<PromptsReply> {
  return readList<PromptsReply>(withQuery(apiPath`/prompts`, { category, favorites, search }), 'prompts')
}

export function structurePromptWithWizard(
  prompt: string,
  model: string,
): Promise<{ structured: unknown; suggestions: string[] }> {
  return sendJson('POST', apiPath`/prompts/wizard`, { prompt, model })
}
