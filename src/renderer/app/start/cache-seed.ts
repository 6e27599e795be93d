/*
 * Fills the query cache at start with the sessions and transcripts kept on this device. The hook
 * runs the seed once per mount, as soon as a user is there, and the seed writes only into queries
 * that hold nothing yet.
 */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { STARTUP_SEED_LIMIT, TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { type QueryClient, type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'

/** Shows the lists as they were last time until the cloud responds. It waits for the user, whose lists they are. */
export function useCachedDataLoader(): void {
  const queries = useQueryClient()
  const isSignedIn = useAuthStore((auth) => auth.user !== null)
  const hasRun = useRef(false)

  useEffect(() => {
    if (!isSignedIn || hasRun.current) return
    hasRun.current = true
    void seedFromCache(queries)
  }, [isSignedIn, queries])
}

export async function seedFromCache(queries: QueryClient): Promise<void> {
  const userId = getCurrentUserId()
  try {
    const [sessions, transcripts, lastSync] = await Promise.all([
      desktop.cache.getSessions(STARTUP_SEED_LIMIT),
      desktop.cache.getTranscripts(STARTUP_SEED_LIMIT),
      desktop.cache.getLastSync(),
    ])
    // The user may have changed while the three reads ran, and the rows would then land in someone
    // else's lists.
    if (getCurrentUserId() !== userId) return

    const seed = (key: QueryKey, rows: unknown[]) => {
      // An empty result is not written, because it would look like a library without entries. Data
      // already in the query may be newer than the cache and stays.
      const shouldSeed = rows.length > 0 && queries.getQueryData(key) === undefined
      // The rows get the age of the last sync, or the oldest possible one when none is known.
      if (shouldSeed) queries.setQueryData(key, rows, { updatedAt: lastSync ?? 0 })
      return shouldSeed
    }
    seed(queryKeys.sessions, sessions)
    if (seed(TRANSCRIPTS_KEY, transcripts)) {
      // After a recent sync the rows could pass for fresh, so they are marked stale. A read
      // already under way is left to finish.
      void queries.invalidateQueries({ queryKey: TRANSCRIPTS_KEY }, { cancelRefetch: false })
    }
  } catch (error) {
    if (isUnserved(error)) console.info('[CacheSeed] No cache bridge available')
    else console.warn('[CacheSeed] Failed to load cache', error)
  }
}
