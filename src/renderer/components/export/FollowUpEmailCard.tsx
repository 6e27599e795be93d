import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { writeEmailRecapToClipboard } from '@renderer/lib/export/email-recap'
import { attendeeEmails, buildFollowUpEmail, type FollowUpData, planFollowUp } from '@renderer/lib/export/follow-up'
import { readInvitees, readShareLink } from '@renderer/lib/export/recipients'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { readStoredSession } from '@renderer/lib/session/stored-session'
import { Mail } from 'lucide-react'
import { exportSheetWords } from './words'

interface FollowUpEmailCardProps {
  /** None for a recording that is kept on this computer. */
  cloudTranscriptId?: string | null
  /** Of a recording on this computer: the people saved with it. */
  localAttendees?: readonly string[]
  online: boolean
  /** Called when the draft is made. */
  emailData(): FollowUpData
}

/** Opens a draft in the person's own mail program. Nothing is sent from here. */
export function FollowUpEmailCard({ cloudTranscriptId, localAttendees, online, emailData }: FollowUpEmailCardProps) {
  const { t } = useT(exportSheetWords)

  async function draft(): Promise<void> {
    const asksCloud = cloudTranscriptId && online
    const [invitees, link, session] = await Promise.all([
      asksCloud ? readInvitees(cloudTranscriptId) : (localAttendees ?? []),
      asksCloud ? readShareLink(cloudTranscriptId) : undefined,
      readStoredSession(),
    ])
    const email = buildFollowUpEmail({ ...emailData(), link })
    const { url, copyBody } = planFollowUp(email, attendeeEmails(invitees, session?.user.email))
    if (copyBody) {
      await writeEmailRecapToClipboard(email)
      notify('info', t('followUpBodyCopied'), { body: t('followUpBodyCopiedHint') })
    }
    window.open(url, '_blank', 'noopener')
  }

  const [run, isDrafting] = useBusyAction(() =>
    draft().catch((error: unknown) => {
      console.error('[export] the follow-up could not be drafted:', error)
      notify('error', t('followUpFailed'))
    }),
  )

  return (
    <Button loading={isDrafting} onClick={run}>
      <Mail className="size-4" />
      {t('followUpDraft')}
    </Button>
  )
}
