import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { desktop, launchValues } from '@renderer/lib/desktop'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import { useState } from 'react'
import { signInWords } from './words'

const SERVICE_ON_THIS_COMPUTER = /^https?:\/\/(localhost|127\.0\.0\.1)(:|$)/

/** A service on this computer sends no e-mail. Without this line a person would wait for one in their inbox. */
export function MailboxNote({ email }: { email: string }) {
  const { t } = useT(signInWords)
  const [hasFailed, setFailed] = useState(false)
  const { webUrl } = launchValues.cloud
  if (!SERVICE_ON_THIS_COMPUTER.test(webUrl)) return null

  async function openMailbox() {
    // Not a plain link: the main process adds the ticket without which the page stays shut.
    const { success } = await desktop.auth.openOAuth(`${webUrl}${MAILBOX_PATH}?${new URLSearchParams({ to: email })}`)
    setFailed(!success)
  }

  const link = (
    <Button variant="link" onClick={openMailbox}>
      {t('openMailbox')}
    </Button>
  )
  return (
    <>
      <p className="text-tx2">{withNodes(t('mailStaysHere', { link: slot('link') }), { link })}</p>
      {hasFailed && <NotificationBanner intent="error" title={t('mailboxFailed')} />}
    </>
  )
}
