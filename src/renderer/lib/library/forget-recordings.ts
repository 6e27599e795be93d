import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import { queryKeys } from '@renderer/lib/query-keys'
import { copiesOf } from '@shared/recordings/copies'
import type { QueryClient } from '@tanstack/react-query'

/** Going back to one of these is immediate. Four hours of speech take 8 MB. */
const MAX_KEPT = 5

/** Removes all that was read for the recordings that were open before the latest few: each read may hold the whole text. */
export function forgetOldRecordings(queries: QueryClient): void {
  const details = queries.getQueryCache().findAll({ queryKey: queryKeys.transcriptDetails, type: 'inactive' })
  const latestFirst = details.toSorted((a, b) => b.state.dataUpdatedAt - a.state.dataUpdatedAt)
  for (const { queryKey } of latestFirst.slice(MAX_KEPT)) {
    const id = String(queryKey[1])
    const copy = queries.getQueryData<LocalFallbackSummary | null>(queryKeys.localFallbackSummary(id))
    const ids: unknown[] = [id, copiesOf({ id, clientStagingId: copy?.stagingId }).here ?? id]
    queries.removeQueries({
      type: 'inactive',
      predicate: ({ queryKey }) => queryKey.some((part) => ids.includes(part)),
    })
  }
}
