import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { MINUTE } from '@shared/time/durations'
import type { QueryClient } from '@tanstack/react-query'

/** Starts reading the list of recordings before any page asks for it. Never rejects: a failure stays in the query. */
export async function prefetchTranscriptsList(queries: QueryClient, queryFn: () => Promise<unknown[]>): Promise<void> {
  await queries.prefetchQuery({ queryKey: TRANSCRIPTS_KEY, queryFn, staleTime: 2 * MINUTE })
}
