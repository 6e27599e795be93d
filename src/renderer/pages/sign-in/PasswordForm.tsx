import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Label } from '@renderer/components/ui/Label'
import { Spinner } from '@renderer/components/ui/Spinner'
import { errorWords } from '@renderer/lib/errors/words'
import { useT } from '@renderer/lib/i18n'
import { Eye, EyeOff } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { emailProblem } from './email-problem'
import { Field } from './Field'
import type { PasswordSignIn } from './use-password-sign-in'
import { signInWords } from './words'

interface PasswordFormProps {
  form: PasswordSignIn
  isBusy: boolean
  onSubmit: () => void
  onForgotPassword: () => void
}

export function PasswordForm({ form, isBusy, onSubmit, onForgotPassword }: PasswordFormProps) {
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
