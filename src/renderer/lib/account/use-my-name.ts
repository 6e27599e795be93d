import { useUserProfile } from './use-user-profile'

/** What the signed-in person wants to be called; null while it is not known, or when they gave no name. */
export function useMyName(): string | null {
  const profile = useUserProfile().data?.profile
  return profile?.display_name?.trim() || profile?.full_name?.trim() || null
}
