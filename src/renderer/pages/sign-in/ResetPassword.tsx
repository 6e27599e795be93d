import { Button } from '@renderer/components/ui/Button'
import { authFailureMessage } from '@renderer/lib/errors/auth-failure'
import { getT, slot, useT, withNodes } from '@renderer/lib/i18n'
import { resetPassword } from '@renderer/lib/session/auth-service'
import { CircleCheck } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { emailProblem } from './email-problem'
import { Field } from './Field'
import { MailboxNote } from './MailboxNote'
import { View } from './View'
import { passwordResetWords, signInWords } from './words'

export function ResetPassword({ typedEmail, onBack }: { typedEmail: string; onBack: () => void }) {
  const { t } = useT(signInWords)
  const [email, setEmail] = useState(typedEmail)
  const [stage, setStage] = useState<'typing' | 'sending' | 'sent'>('typing')
  const [error, setError] = useState<string | null>(null)

  async function send(event: FormEvent) {
    event.preventDefault()
    const problem = emailProblem(email)
    setError(problem && t(problem))
    if (problem) return
    setStage('sending')
    try {
      await resetPassword(email.trim())
      setStage('sent')
    } catch (failure) {
      setError(authFailureMessage(failure, getT(passwordResetWords).t('signInResetFailed')))
      setStage('typing')
    }
  }

  if (stage === 'sent') {
    const address = <bdi className="font-label text-tx">{email.trim()}</bdi>
    return (
      <View
        mark={<CircleCheck className="size-9 text-ok" />}
        title={t('resetSentTitle')}
        lead={withNodes(t('resetSentBody', { email: slot('address') }), { address })}
        onEscape={onBack}
      >
        <MailboxNote email={email.trim()} />
        <Button autoFocus className="self-start" onClick={onBack}>
          {t('backToSignIn')}
        </Button>
      </View>
    )
  }

  return (
    <View title={t('resetTitle')} lead={t('resetBody')} onEscape={onBack}>
      <form noValidate onSubmit={send} className="flex flex-col gap-4">
        <Field
          label={t('email')}
          type="email"
          autoComplete="username"
          autoFocus
          readOnly={stage === 'sending'}
          value={email}
          error={error}
          onChange={(event) => {
            setEmail(event.target.value)
            setError(null)
          }}
        />
        <div className="flex flex-wrap gap-2">
          <Button type="submit" variant="main" loading={stage === 'sending'}>
            {t('resetSubmit')}
          </Button>
          <Button variant="ghost" onClick={onBack}>
            {t('back')}
          </Button>
        </div>
      </form>
    </View>
  )
}
