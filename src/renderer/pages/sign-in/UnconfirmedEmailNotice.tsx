import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { resendConfirmation } from '@renderer/lib/session/auth-service'
import { RESEND_COOLDOWN_SECONDS } from '@shared/cloud/sign-in'
import { SECOND } from '@shared/time/durations'
import { Mail } from 'lucide-react'
import { useEffect, useState } from 'react'
import { MailboxNote } from './MailboxNote'
import { View } from './View'
import { signInWords } from './words'

interface UnconfirmedEmailNoticeProps {
  email: string
  /** Signs in again with what is on the form. Any outcome but "still unconfirmed" takes the notice away. */
  onRetrySignIn: () => Promise<void>
  retrying: boolean
  onBack: () => void
}

export function UnconfirmedEmailNotice({ email, onRetrySignIn, retrying, onBack }: UnconfirmedEmailNoticeProps) {
  const { t } = useT(signInWords)
  const [isSending, setSending] = useState(false)
  const [outcome, setOutcome] = useState<'checkEmailResent' | 'checkEmailResendFailed' | 'unconfirmedStill'>()
  const [secondsLeft, startCooldown] = useCountdown()

  async function resend() {
    setSending(true)
    try {
      await resendConfirmation(email)
      setOutcome('checkEmailResent')
    } catch (error) {
      console.warn('[SignIn] the confirmation e-mail was not sent:', error)
      setOutcome('checkEmailResendFailed')
    }
    setSending(false)
    startCooldown(RESEND_COOLDOWN_SECONDS)
  }

  async function retry() {
    setOutcome(undefined)
    await onRetrySignIn()
    setOutcome('unconfirmedStill')
  }

  const address = <bdi className="font-label text-tx">{email}</bdi>
  return (
    <View
      mark={<Mail className="size-9 text-tx3" />}
      title={t('unconfirmedTitle')}
      lead={withNodes(t('unconfirmedBody', { email: slot('address') }), { address })}
      onEscape={onBack}
    >
      <MailboxNote email={email} />
      <div className="flex flex-wrap gap-2">
        <Button autoFocus variant="main" loading={retrying} onClick={retry}>
          {t('checkEmailContinue')}
        </Button>
        <Button
          variant="ghost"
          className="tabular-nums"
          loading={isSending}
          disabled={secondsLeft > 0}
          onClick={resend}
        >
          {secondsLeft > 0 ? t('checkEmailResendIn', { seconds: secondsLeft }) : t('checkEmailResend')}
        </Button>
      </div>
      <p role="status" className={cn('min-h-5 text-small', outcome === 'checkEmailResent' ? 'text-tx2' : 'text-bad')}>
        {outcome && t(outcome)}
      </p>
      <Button variant="link" className="self-start" onClick={onBack}>
        {t('anotherWay')}
      </Button>
    </View>
  )
}

/** Whole seconds until the end, by the clock, so that a computer that slept does not wait again. */
function useCountdown(): [secondsLeft: number, start: (seconds: number) => void] {
  const [endsAt, setEndsAt] = useState(0)
  const [secondsLeft, setSecondsLeft] = useState(0)
  const isRunning = secondsLeft > 0

  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setSecondsLeft(Math.max(0, Math.round((endsAt - Date.now()) / SECOND))), SECOND)
    return () => clearInterval(timer)
  }, [endsAt, isRunning])

  function start(seconds: number) {
    setEndsAt(Date.now() + seconds * SECOND)
    setSecondsLeft(seconds)
  }
  return [secondsLeft, start]
}
