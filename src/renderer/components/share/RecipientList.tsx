import { Badge } from '@renderer/components/ui/Badge'
import { IconButton } from '@renderer/components/ui/IconButton'
import { initialsOf } from '@renderer/components/ui/initials'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { revokeTranscriptRecipient, transcriptSharingKey } from '@renderer/lib/sharing/requests'
import type { SharingRecipient } from '@shared/cloud/sharing'
import { errorMessage } from '@shared/errors'
import { useQueryClient } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { shareWords } from './words'

interface RecipientListProps {
  transcriptId: string
  recipients: readonly SharingRecipient[]
}

export function RecipientList({ transcriptId, recipients }: RecipientListProps) {
  const { t } = useT(shareWords)
  const queries = useQueryClient()
  const [revoke, isRevoking] = useBusyAction(async ({ id, email }: SharingRecipient) => {
    try {
      await revokeTranscriptRecipient(transcriptId, id)
      notify('success', t('shareModalRevoked', { email }))
    } catch (error) {
      notify('error', t('shareModalRevokeFailed'), { body: errorMessage(error) })
    }
    await queries.invalidateQueries({ queryKey: transcriptSharingKey(transcriptId) })
  })

  return (
    <section>
      <h3 className="mb-1.5 font-label">{t('shareModalPeople')}</h3>
      {recipients.length === 0 && <p className="text-small text-tx2">{t('shareModalNobody')}</p>}
      <ul className="max-h-48 overflow-y-auto">
        {recipients.map((recipient) => (
          <li key={recipient.id} className="flex h-10 items-center gap-2.5">
            <PhotoAvatar fallback={initialsOf(recipient.email)} />
            <bdi className="min-w-0 flex-1 truncate">{recipient.email}</bdi>
            <Badge variant={recipient.status === 'accepted' ? 'success' : 'secondary'}>
              {t(recipient.status === 'accepted' ? 'shareModalAccepted' : 'shareModalInvited')}
            </Badge>
            <IconButton
              label={t('shareModalRevoke', { email: recipient.email })}
              disabled={isRevoking}
              onClick={() => revoke(recipient)}
            >
              <X />
            </IconButton>
          </li>
        ))}
      </ul>
    </section>
  )
}
