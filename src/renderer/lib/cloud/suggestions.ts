import type { SuggestionsInbox } from '@shared/cloud/suggestions'
import { readJsonWithLimit } from './client'
import { apiPath } from './path'

export function getSuggestionsInbox(): Promise<SuggestionsInbox> {
  return readJsonWithLimit(apiPath`/suggestions`)
}
