import { SignInNudgeBanner } from '@renderer/components/session/SignInNudgeBanner'
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { errorWords } from '@renderer/lib/errors/words'
import { commonWords, slot, useT, withNodes } from '@renderer/lib/i18n'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import { PasswordForm } from './PasswordForm'
import { ProviderButtons } from './ProviderButtons'
import type { PasswordSignIn } from './use-password-sign-in'
import { View } from './View'
import { signInWords } from './words'

interface SignInChoicesProps {
  form: PasswordSignIn
  /** Set when the last attempt went through the browser. */
  lastProvider: BrowserSignInMethod | null
  onProvider: (provider: BrowserSignInMethod) => void
  onSubmit: () => void
  onForgotPassword: () => void
}

export function SignInChoices({ form, lastProvider, onProvider, onSubmit, onForgotPassword }: SignInChoicesProps) {
  const { t } = useT(signInWords)
  const isLoading = useAuthStore((state) => state.isLoading)
  const link = (
    <Button variant="link" disabled={isLoading} onClick={() => onProvider('signup')}>
      {t('createAccount')}
    </Button>
  )

  return (
    <View title={t('title')} lead={withNodes(t('newHere', { link: slot('link') }), { link })}>
      <Notice onTryAgain={lastProvider ? () => onProvider(lastProvider) : undefined} />
      <ProviderButtons disabled={isLoading} onChoose={onProvider} />
      <div className="flex items-center gap-3 text-small text-tx3">
        <span className="h-px flex-1 bg-line2 opacity-70" />
        {t('orWithEmail')}
        <span className="h-px flex-1 bg-line2 opacity-70" />
      </div>
      <PasswordForm form={form} isBusy={isLoading} onSubmit={onSubmit} onForgotPassword={onForgotPassword} />
    </View>
  )
}

/** At most one at a time, the most pressing. */
function Notice({ onTryAgain }: { onTryAgain?: () => void }) {
  const common = useT(commonWords)
  const errors = useT(errorWords)
  const { error, wasRefused } = useAuthStore()
  if (error) {
    const action = onTryAgain && { label: common.t('tryAgain'), onClick: onTryAgain }
    return <NotificationBanner intent="error" title={error} action={action} />
  }
  return wasRefused ? <NotificationBanner intent="info" title={errors.t('signInExpired')} /> : <SignInNudgeBanner />
}
