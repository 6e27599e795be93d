import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { SuggestionsInbox } from '@shared/cloud/suggestions'

export function getSuggestionsInbox(): Promise<SuggestionsInbox> {
  return readJsonWithLimit(apiPath`/suggestions`)
}
