/*
 * Caches the service's table and the account's extra languages as two queries and merges them at
 * each read. The hook fetches and redraws, while the plain getter only looks into the cache under
 * the same keys, for code outside React.
 */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { LIVE_LANGUAGES, type LiveLanguageTable } from '@shared/text/live-languages'
import { HOUR, MINUTE } from '@shared/time/durations'
import { queryOptions, useQuery } from '@tanstack/react-query'
import { withExtraLiveLanguages } from './extras'
import { fetchExtraLiveLanguages, fetchLiveLanguages } from './requests'

/**
 * `fetchLiveLanguages` turns a failure into null, which is cached like an answer and stays fresh
 * for the hour. The `??` in both readers covers that null as well as a missing entry.
 */
const tableQuery = queryOptions({
  queryKey: ['streaming', 'languages'],
  queryFn: fetchLiveLanguages,
  staleTime: HOUR,
  gcTime: 6 * HOUR,
  retry: false,
})

/**
 * The user id in the key keeps accounts apart. Without one nothing is fetched.
 */
function extrasQuery(userId: string | null | undefined) {
  return queryOptions({
    queryKey: ['streaming', 'live-extras', userId],
    queryFn: fetchExtraLiveLanguages,
    staleTime: 10 * MINUTE,
    retry: false,
    enabled: Boolean(userId),
  })
}

/** The service's table with this account's extra languages. The built-in table serves until it has arrived. */
export function useLiveLanguages(): LiveLanguageTable {
  const userId = useAuthStore((auth) => auth.user?.id)
  return withExtraLiveLanguages(useQuery(tableQuery).data ?? LIVE_LANGUAGES, useQuery(extrasQuery(userId)).data)
}

/** The table that `useLiveLanguages` shows now. It asks nobody. */
export function getLiveLanguages(): LiveLanguageTable {
  return withExtraLiveLanguages(
    queryClient.getQueryData(tableQuery.queryKey) ?? LIVE_LANGUAGES,
    queryClient.getQueryData(extrasQuery(getCurrentUserId()).queryKey),
  )
}
