import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { writeEmailRecapToClipboard } from '@renderer/lib/export/email-recap'
import { attendeeEmails, buildFollowUpEmail, followUpDataOf, planFollowUp } from '@renderer/lib/export/follow-up'
import { readInvitees, readShareLink } from '@renderer/lib/export/recipients'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { readStoredSession } from '@renderer/lib/session/stored-session'
import { Mail } from 'lucide-react'
import { exportSheetWords } from './words'

/** For the reader, below the action items. Opens a draft in the person's own mail program. Nothing is sent from here. */
export function FollowUpEmail({ recording }: { recording: OpenRecording }) {
  const { t } = useT(exportSheetWords)
  const { id, onlyHere, detail } = recording

  async function draft(): Promise<void> {
    const asksCloud = !onlyHere && navigator.onLine
    const [invitees, link, session] = await Promise.all([
      asksCloud ? readInvitees(id) : (detail.attendeeNames ?? []),
      asksCloud ? readShareLink(id) : undefined,
      readStoredSession(),
    ])
    const email = buildFollowUpEmail({ ...followUpDataOf(recording), link })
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
