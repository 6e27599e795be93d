import { desktop } from '@renderer/lib/desktop'
import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { useLocalChaptersStore, useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { queryKeys } from '@renderer/lib/query-keys'
import { markItemListsStale } from '@renderer/lib/reader/item-lists'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useQueryClient } from '@tanstack/react-query'

/** Follows the summaries and chapters written on this computer, and reads again what is on screen of their recording. */
export function useLocalRunRefresh(): void {
  const queries = useQueryClient()
  const { hub, chapters } = desktop.offline

  // What is not on screen is only marked as stale, and read when it is next shown.
  const refresh = (queryKey: readonly unknown[]) => void queries.invalidateQueries({ queryKey })

  useSubscription(hub.onAutoEnhanceStart, (run) => useOfflineEnrichStore.getState().markStart(run.clientStagingId))
  useSubscription(hub.onAutoEnhanceComplete, (run) => {
    useOfflineEnrichStore.getState().markComplete(run.clientStagingId, run)
    if (!run.ok) return
    // The recording may be open under its cloud id by now.
    refresh(queryKeys.transcriptDetails)
    refresh(queryKeys.allLocalFallbackSummaries)
    refresh(queryKeys.localEnrichment(run.clientStagingId))
    refresh(TRANSCRIPTS_KEY)
    refresh(queryKeys.allSessions)
    markItemListsStale(queries)
  })

  useSubscription(chapters.onStart, (run) => useLocalChaptersStore.getState().markStart(run.clientStagingId))
  useSubscription(chapters.onComplete, (run) => {
    useLocalChaptersStore.getState().markComplete(run.clientStagingId, run)
    if (run.ok) refresh(queryKeys.transcriptDetails)
  })
}
