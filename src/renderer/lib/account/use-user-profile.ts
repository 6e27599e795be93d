/*
 * Reads the profile through the shared query, which stays idle while nobody is signed in.
 */
import { useQuery } from '@tanstack/react-query'
import { useAuthStore } from './auth-store'
import { profileQuery } from './profile'

export function useUserProfile() {
  const isSignedIn = useAuthStore((state) => state.user !== null)
  return useQuery({ ...profileQuery, enabled: isSignedIn })
}
