import { listTranscripts } from '@renderer/lib/cloud/transcripts'
import { desktop } from '@renderer/lib/desktop'
import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { MINUTE } from '@shared/time/durations'
import type { QueryClient } from '@tanstack/react-query'

/** Starts reading the cloud's list before any page asks for it. Never rejects: a failure stays in the query. */
export async function prefetchTranscriptsList(queries: QueryClient, queryFn: () => Promise<unknown[]>): Promise<void> {
  await queries.prefetchQuery({ queryKey: TRANSCRIPTS_KEY, queryFn, staleTime: 2 * MINUTE })
  // This list lacks the recordings kept on this computer, so it must not count as fresh.
  await queries.invalidateQueries({ queryKey: TRANSCRIPTS_KEY }, { cancelRefetch: false })
}

export async function readAndKeepCloudList() {
  const userId = getCurrentUserId()
  const { transcripts } = await listTranscripts()
  if (getCurrentUserId() === userId) desktop.cache.setTranscripts(transcripts).catch(() => {})
  return transcripts
}
