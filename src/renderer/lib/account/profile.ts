import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { ProfileReply } from '@shared/cloud/account'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { queryOptions } from '@tanstack/react-query'
import { getProfile } from './requests'

export const profileQuery = queryOptions({
  queryKey: ['user', 'profile'],
  queryFn: async () => {
    const reply = await getProfile()
    void keepProfile(reply)
    return reply
  },
  staleTime: 5 * MINUTE,
  gcTime: 30 * MINUTE,
})

/** Shows the copy on this computer until the service answers, or for as long as it does not. */
export async function seedProfile(userId: string): Promise<void> {
  try {
    const cached: unknown = await desktop.cache.getUserProfile(userId)
    if (!isRecord(cached) || !isRecord(cached.profile) || getCurrentUserId() !== userId) return
    if (queryClient.getQueryData(profileQuery.queryKey)) return
    queryClient.setQueryData(profileQuery.queryKey, cached as unknown as ProfileReply, { updatedAt: 0 })
  } catch (error) {
    console.warn('[useUserProfile] cache read failed:', error)
  }
}

async function keepProfile(reply: ProfileReply): Promise<void> {
  try {
    const written = await desktop.cache.setUserProfile(reply.profile.id, reply)
    if (!written.success) throw new Error(written.error)
  } catch (error) {
    console.warn('[useUserProfile] cache write failed:', error)
  }
}
