import { useAuthStore } from '@renderer/lib/account/auth-store'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import { useState } from 'react'
import { BrowserWait } from './BrowserWait'
import { ResetPassword } from './ResetPassword'
import { SampleMeeting } from './SampleMeeting'
import { SignInChoices } from './SignInChoices'
import { UnconfirmedEmailNotice } from './UnconfirmedEmailNotice'
import { usePasswordSignIn } from './use-password-sign-in'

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
