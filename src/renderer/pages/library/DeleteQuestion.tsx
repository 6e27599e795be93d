import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { useDeleteTranscript } from '@renderer/lib/library/delete'
import type { Transcript } from '@renderer/lib/library/entries'
import { notify } from '@renderer/lib/notify'
import { errorCode } from '@shared/errors'
import { useState } from 'react'
import { isLocal } from './views'
import { libraryPageWords } from './words'

interface DeleteQuestionProps {
  /** Null while nothing is asked. */
  recording: Transcript | null
  onDeleted(recording: Transcript): void
  onClose(): void
  /** The dialog has gone, and the focus needs a place. */
  onClosed(): void
}

export function DeleteQuestion({ recording, onDeleted, onClose, onClosed }: DeleteQuestionProps) {
  const { t } = useT(libraryPageWords)
  const { mutateAsync: deleteRecording } = useDeleteTranscript()
  // The dialog keeps its words while it fades out.
  const [shown, setShown] = useState(recording)
  if (recording && recording !== shown) setShown(recording)
  if (!shown) return null

  const name = shown.fileName || t('libraryUntitled')
  const confirm = () =>
    deleteRecording(shown.id).then(
      () => {
        onDeleted(shown)
        notify('success', t('libraryDeleted'), { body: name })
      },
      (error) => {
        const body = errorCode(error) === 'SYNCING' ? t('txCloudStopTooLate') : friendlyErrorMessage(error)
        notify('error', t('libraryDeleteFailed'), { body })
      },
    )

  return (
    <ConfirmDialog
      open={recording !== null}
      onOpenChange={onClose}
      onCloseAutoFocus={(event) => {
        event.preventDefault()
        onClosed()
      }}
      variant="destructive"
      title={t('libraryDeleteTitle')}
      description={
        <>
          <p dir="auto" className="wrap-anywhere mb-1 line-clamp-2 font-label text-tx">
            {name}
          </p>
          {t(isLocal(shown) ? 'libraryDeleteLocal' : 'libraryDeleteCloud')}
        </>
      }
      cancelText={t('libraryDeleteKeep')}
      confirmText={t('libraryDelete')}
      onConfirm={confirm}
    />
  )
}
