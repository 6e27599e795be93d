import { MyAvatar } from '@renderer/components/session/MyAvatar'
import { Card } from '@renderer/components/ui/Card'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useMyName } from '@renderer/lib/account/use-my-name'
import { useT } from '@renderer/lib/i18n'
import { settingsWords } from '../words'

export function AccountCard() {
  const { t } = useT(settingsWords)
  const email = useAuthStore(({ user }) => user?.email)
  const name = useMyName()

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
