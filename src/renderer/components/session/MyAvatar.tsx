import { initialsOf } from '@renderer/components/ui/initials'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useUserProfile } from '@renderer/lib/account/use-user-profile'
import type { ReactNode } from 'react'

interface MyAvatarProps {
  /** In place of the initials. */
  fallback?: ReactNode
  className?: string
  fallbackClassName?: string
}

export function MyAvatar({ fallback, ...classes }: MyAvatarProps) {
  const profile = useUserProfile().data?.profile
  const sessionEmail = useAuthStore((state) => state.user?.email)
  const name = profile?.display_name || profile?.full_name || profile?.email || sessionEmail || ''
  return <PhotoAvatar src={profile?.avatar_url} fallback={fallback ?? initialsOf(name)} {...classes} />
}
