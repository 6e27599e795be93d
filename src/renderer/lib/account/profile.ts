/*
 * Keeps the signed-in person's profile in the query cache and a copy of it on this computer. Each
 * successful fetch also writes the copy, and after a page load `seedProfile` puts it back until
 * the service responds. Failures of the copy are only logged.
 */
import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { ProfileReply, UserProfile } from '@shared/cloud/account'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { queryOptions } from '@tanstack/react-query'
import { getProfile } from './requests'

export const profileQuery = queryOptions({
  queryKey: ['user', 'profile'],
  queryFn: async () => {
    const reply = await getProfile()
    // Not awaited: a slow disk must not delay the profile.
    void cacheProfile(reply)
    return reply
  },
  staleTime: 5 * MINUTE,
  gcTime: 30 * MINUTE,
})

/** Shows the copy on this computer until the service responds. Returns the profile that is then in the query cache. */
export async function seedProfile(userId: string): Promise<UserProfile | null> {
  try {
    const cached: unknown = await desktop.cache.getUserProfile(userId)
    // The user may have changed during the read, and another person's profile must not be shown.
    if (!isRecord(cached) || !isRecord(cached.profile) || getCurrentUserId() !== userId) return null
    if (!queryClient.getQueryData(profileQuery.queryKey)) {
      // `updatedAt: 0` marks the copy as stale, so it is shown but still fetched anew.
      queryClient.setQueryData(profileQuery.queryKey, cached as unknown as ProfileReply, { updatedAt: 0 })
    }
    return queryClient.getQueryData(profileQuery.queryKey)?.profile ?? null
  } catch (error) {
    console.warn('[useUserProfile] cache read failed:', error)
    return null
  }
}

async function cacheProfile(reply: ProfileReply): Promise<void> {
  try {
    const written = await desktop.cache.setUserProfile(reply.profile.id, reply)
    if (!written.success) throw new Error(written.error)
  } catch (error) {
    console.warn('[useUserProfile] cache write failed:', error)
  }
}
