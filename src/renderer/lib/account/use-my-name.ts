import { queryClient } from '@renderer/lib/query-client'
import type { UserProfile } from '@shared/cloud/account'
import { profileQuery } from './profile'
import { useUserProfile } from './use-user-profile'

/** What the signed-in person wants to be called; null while it is not known, or when they gave no name. */
export function useMyName(): string | null {
  return nameOf(useUserProfile().data?.profile)
}

export function getMyName(): string | null {
  return nameOf(queryClient.getQueryData(profileQuery.queryKey)?.profile)
}

function nameOf(profile?: UserProfile): string | null {
  return profile?.display_name?.trim() || profile?.full_name?.trim() || null
}
