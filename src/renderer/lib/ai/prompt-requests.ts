import { sendJson } from '@renderer/lib/cloud/client'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { PromptCategory, PromptsReply } from '@shared/cloud/prompts'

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
