import { MyAvatar } from '@renderer/components/session/MyAvatar'
import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { useUserProfile } from '@renderer/lib/session/use-user-profile'
import { useAuthStore } from '@renderer/stores/auth'

export function AccountCard() {
  const { t } = useT('settings')
  const profile = useUserProfile().data?.profile
  const email = useAuthStore(({ user }) => user?.email) ?? profile?.email
  const name = profile?.display_name || profile?.full_name

  return (
    <Card aria-label={t('account')} className="flex items-center gap-3.5 px-6 py-4">
      <MyAvatar className="size-11 text-ui" />
      <div className="wrap-anywhere min-w-0">
        <p className="line-clamp-2 font-strong text-head">
          <bdi>{name || email}</bdi>
        </p>
        {name && (
          <p className="text-small text-tx2">
            <bdi>{email}</bdi>
          </p>
        )}
      </div>
    </Card>
  )
}
