import { initialsOf } from '@renderer/components/ui/initials'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useUserProfile } from '@renderer/lib/account/use-user-profile'

export function MyAvatar({ className }: { className?: string }) {
  const profile = useUserProfile().data?.profile
  const sessionEmail = useAuthStore((state) => state.user?.email)
  const name = profile?.display_name || profile?.full_name || profile?.email || sessionEmail || ''
  return <PhotoAvatar src={profile?.avatar_url} fallback={initialsOf(name)} className={className} />
}
