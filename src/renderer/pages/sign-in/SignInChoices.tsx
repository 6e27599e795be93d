import { SignInNudgeBanner } from '@renderer/components/session/SignInNudgeBanner'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Label } from '@renderer/components/ui/Label'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { PROVIDER_NAMES } from '@renderer/lib/account/browser-sign-in'
import { errorWords } from '@renderer/lib/errors/words'
import { commonWords, slot, useT, withNodes } from '@renderer/lib/i18n'
import { type BrowserSignInMethod, SIGN_IN_PROVIDERS, type SignInProvider } from '@shared/cloud/sign-in'
import { Eye, EyeOff } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { emailProblem } from './email-problem'
import { Field } from './Field'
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

const MARKS: Record<SignInProvider, string> = {
  google:
    'M12.48 10.92v3.28h7.84c-.24 1.84-.853 3.187-1.787 4.133-1.147 1.147-2.933 2.4-6.053 2.4-4.827 0-8.6-3.893-8.6-8.72s3.773-8.72 8.6-8.72c2.6 0 4.507 1.027 5.907 2.347l2.307-2.307C18.747 1.44 16.133 0 12.48 0 5.867 0 .307 5.387.307 12s5.56 12 12.173 12c3.573 0 6.267-1.173 8.373-3.36 2.16-2.16 2.84-5.213 2.84-7.667 0-.76-.053-1.467-.173-2.053H12.48z',
  azure: 'M2 2h9.5v9.5H2zM12.5 2H22v9.5h-9.5zM2 12.5h9.5V22H2zM12.5 12.5H22V22h-9.5z',
  apple:
    'M12.152 6.896c-.948 0-2.415-1.078-3.96-1.04-2.04.027-3.91 1.183-4.961 3.014-2.117 3.675-.546 9.103 1.519 12.09 1.013 1.454 2.208 3.09 3.792 3.039 1.52-.065 2.09-.987 3.935-.987 1.831 0 2.35.987 3.96.948 1.637-.026 2.676-1.48 3.676-2.948 1.156-1.688 1.636-3.325 1.662-3.415-.039-.013-3.182-1.221-3.22-4.857-.026-3.04 2.48-4.494 2.597-4.559-1.429-2.09-3.623-2.324-4.39-2.376-2-.156-3.675 1.09-4.61 1.09zM15.53 3.83c.843-1.012 1.4-2.427 1.245-3.83-1.207.052-2.662.805-3.532 1.818-.78.896-1.454 2.338-1.273 3.714 1.338.104 2.715-.688 3.559-1.701',
}

interface ProviderButtonsProps {
  disabled: boolean
  onChoose: (provider: SignInProvider) => void
}

function ProviderButtons({ disabled, onChoose }: ProviderButtonsProps) {
  const { t } = useT(signInWords)
  return (
    <div className="grid grid-cols-3 gap-2">
      {SIGN_IN_PROVIDERS.map((provider) => (
        <Button
          key={provider}
          variant="outline"
          className="h-11 bg-card px-2"
          aria-label={t('signInWith', { provider: PROVIDER_NAMES[provider] })}
          disabled={disabled}
          onClick={() => onChoose(provider)}
        >
          <svg aria-hidden="true" viewBox="0 0 24 24" className="size-4 shrink-0 fill-current">
            <path d={MARKS[provider]} />
          </svg>
          {PROVIDER_NAMES[provider]}
        </Button>
      ))}
    </div>
  )
}

interface PasswordFormProps {
  form: PasswordSignIn
  isBusy: boolean
  onSubmit: () => void
  onForgotPassword: () => void
}

function PasswordForm({ form, isBusy, onSubmit, onForgotPassword }: PasswordFormProps) {
  const { t } = useT(signInWords)
  const errors = useT(errorWords)
  const { email, password, rememberMe } = form.credentials
  const [showsPassword, setShowsPassword] = useState(false)
  const [wasSubmitted, setSubmitted] = useState(false)
  const emailField = useRef<HTMLInputElement>(null)
  const passwordField = useRef<HTMLInputElement>(null)

  const problem = emailProblem(email)
  const isWrong = form.refusal === 'wrong-credentials' && !isBusy
  const missingPassword = wasSubmitted && !password ? t('passwordMissing') : null

  useEffect(() => {
    if (isWrong) passwordField.current?.select()
  }, [isWrong])

  function submit(event: FormEvent) {
    event.preventDefault()
    setSubmitted(problem !== null || !password)
    if (problem) emailField.current?.focus()
    else if (!password) passwordField.current?.focus()
    else if (!isBusy) onSubmit()
  }

  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-[inherit]">
      <Field
        ref={emailField}
        label={t('email')}
        type="email"
        autoComplete="username"
        autoFocus={problem !== null}
        readOnly={isBusy}
        value={email}
        error={wasSubmitted && problem ? t(problem) : null}
        onChange={(event) => form.change({ email: event.target.value })}
      />
      <Field
        ref={passwordField}
        label={t('password')}
        type={showsPassword ? 'text' : 'password'}
        autoComplete="current-password"
        autoFocus={problem === null}
        readOnly={isBusy}
        value={password}
        error={isWrong ? errors.t('wrongCredentials') : missingPassword}
        onChange={(event) => form.change({ password: event.target.value })}
        trailing={
          <IconButton
            size="sm"
            label={t(showsPassword ? 'hidePassword' : 'showPassword')}
            onClick={() => setShowsPassword(!showsPassword)}
          >
            {showsPassword ? <EyeOff /> : <Eye />}
          </IconButton>
        }
      />
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <Label className="flex items-center gap-2 font-text text-tx2 text-ui">
          <Checkbox checked={rememberMe} onCheckedChange={(checked) => form.change({ rememberMe: checked === true })} />
          {t('rememberMe')}
        </Label>
        <Button variant="link" disabled={isBusy} onClick={onForgotPassword}>
          {t('forgotPassword')}
        </Button>
      </div>
      <Button type="submit" variant="main" size="lg" aria-busy={isBusy} className="mt-1">
        {isBusy && <Spinner />}
        {t(isBusy ? 'submitting' : 'submit')}
      </Button>
    </form>
  )
}
