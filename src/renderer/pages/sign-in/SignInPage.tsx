import { Button } from '@renderer/components/ui/Button'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { PROVIDER_NAMES } from '@renderer/lib/account/browser-sign-in'
import { useT } from '@renderer/lib/i18n'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import { useState } from 'react'
import { ResetPassword } from './ResetPassword'
import { SampleMeeting } from './SampleMeeting'
import { SignInChoices } from './SignInChoices'
import { UnconfirmedEmailNotice } from './UnconfirmedEmailNotice'
import { usePasswordSignIn } from './use-password-sign-in'
import { View } from './View'
import { signInWords } from './words'

export default function SignInPage() {
  return (
    <div className="relative grid min-h-0 flex-1 @3xl/page:grid-cols-[minmax(0,1fr)_minmax(0,1.12fr)] grid-rows-1">
      <div className="flex overflow-y-auto px-6">
        <div className="m-auto w-full @6xl/page:max-w-92 max-w-85 pt-3 pb-10">
          <CurrentView />
        </div>
      </div>
      <SampleMeeting />
    </div>
  )
}

function CurrentView() {
  const { oauthPending, isLoading, signInWithSSO, cancelSSO, clearError } = useAuthStore()
  const form = usePasswordSignIn()
  const [isResetting, setResetting] = useState(false)
  const [lastProvider, setLastProvider] = useState<BrowserSignInMethod | null>(null)
  const email = form.credentials.email.trim()

  function openBrowser(provider: BrowserSignInMethod) {
    form.clearRefusal()
    setLastProvider(provider)
    signInWithSSO(provider).catch((error) => console.warn('[OAuth] the browser sign-in did not start:', error))
  }

  function submit() {
    setLastProvider(null)
    return form.attemptSignIn()
  }

  function startReset() {
    clearError()
    form.clearRefusal()
    setResetting(true)
  }

  if (oauthPending) {
    return <BrowserWait provider={oauthPending} onOpenAgain={() => openBrowser(oauthPending)} onCancel={cancelSSO} />
  }
  if (isResetting) return <ResetPassword typedEmail={email} onBack={() => setResetting(false)} />
  if (form.refusal === 'unconfirmed') {
    return (
      <UnconfirmedEmailNotice email={email} onRetrySignIn={submit} retrying={isLoading} onBack={form.clearRefusal} />
    )
  }
  return (
    <SignInChoices
      form={form}
      lastProvider={lastProvider}
      onProvider={openBrowser}
      onSubmit={submit}
      onForgotPassword={startReset}
    />
  )
}

interface BrowserWaitProps {
  provider: BrowserSignInMethod
  onOpenAgain: () => void
  onCancel: () => void
}

function BrowserWait({ provider, onOpenAgain, onCancel }: BrowserWaitProps) {
  const { t } = useT(signInWords)
  return (
    <View
      mark={<LogoBars size="lg" state="talking" className="self-start" />}
      title={t('browserTitle')}
      lead={provider === 'signup' ? t('browserSignUpBody') : t('browserBody', { provider: PROVIDER_NAMES[provider] })}
      onEscape={onCancel}
    >
      <div className="flex flex-wrap gap-2">
        <Button autoFocus onClick={onOpenAgain}>
          {t('browserOpenAgain')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('anotherWay')}
        </Button>
      </div>
    </View>
  )
}
