import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { MINUTE } from '@shared/time/durations'
import type { QueryClient } from '@tanstack/react-query'

/** Starts reading the cloud's list before any page asks for it. Never rejects: a failure stays in the query. */
export async function prefetchTranscriptsList(queries: QueryClient, queryFn: () => Promise<unknown[]>): Promise<void> {
  await queries.prefetchQuery({ queryKey: TRANSCRIPTS_KEY, queryFn, staleTime: 2 * MINUTE })
  // This list lacks the recordings kept on this computer, so it must not count as fresh.
  await queries.invalidateQueries({ queryKey: TRANSCRIPTS_KEY }, { cancelRefetch: false })
}
