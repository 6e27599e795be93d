import { Button } from '@renderer/components/ui/Button'
import { launchValues } from '@renderer/lib/desktop'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import { signInWords } from './words'

const SERVICE_ON_THIS_COMPUTER = /^https?:\/\/(localhost|127\.0\.0\.1)(:|$)/

/** A service on this computer sends no e-mail. Without this line a person would wait for one in their inbox. */
export function MailboxNote({ email }: { email: string }) {
  const { t } = useT(signInWords)
  const { webUrl } = launchValues.cloud
  if (!SERVICE_ON_THIS_COMPUTER.test(webUrl)) return null

  const link = (
    <Button asChild variant="link">
      <a href={`${webUrl}${MAILBOX_PATH}?${new URLSearchParams({ to: email })}`} target="_blank" rel="noreferrer">
        {t('openMailbox')}
      </a>
    </Button>
  )
  return <p className="text-tx2">{withNodes(t('mailStaysHere', { link: slot('link') }), { link })}</p>
}
