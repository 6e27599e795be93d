import { LOCAL_TRASH_RETENTION_DAYS } from '@bridge/namespaces/offline/queue'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { undoToastOf } from '@renderer/lib/library/delete'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { type MoreMenuPart, useReaderPage } from '@renderer/lib/reader/page'
import { removeSharedRecording, trashRecording } from '@renderer/lib/reader/recording-actions'
import { errorCode } from '@shared/errors'
import { ListX, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { readerFrameWords } from './words'

/** The owner deletes the recording, and whoever it was shared with takes it off their own list. */
export function useRemoval(recording: OpenRecording): MoreMenuPart {
  const { t } = useT(readerFrameWords)
  const { leave } = useReaderPage()
  const [isAsking, setAsking] = useState(false)
  const { isRecipient, detail, title } = recording
  if (!isRecipient && !detail.isOwner) return { items: [] }

  async function remove() {
    try {
      const undo = isRecipient ? void (await removeSharedRecording(recording.id)) : await trashRecording(recording)
      leave()
      notify('success', t(isRecipient ? 'v2ReaderRemovedShared' : 'v2ReaderDeleted'), {
        id: undoToastOf(recording.id),
        body: title,
        action: undo && { label: t('readerUndo'), onClick: () => void undo().catch(reportFailedUndo) },
      })
    } catch (error) {
      console.warn(`[Reader] ${isRecipient ? 'remove shared' : 'delete'} failed:`, error)
      const heading = t(isRecipient ? 'v2ReaderRemoveSharedFailed' : 'v2ReaderDeleteFailed')
      const isSyncing = errorCode(error) === 'SYNCING'
      notify('error', heading, { body: isSyncing ? t('readerDeleteSyncing') : explainError(error) })
      return false
    }
  }

  function reportFailedUndo(error: unknown) {
    notify('error', t('readerUndoFailed'), { body: explainError(error) })
  }

  return {
    items: [
      {
        id: isRecipient ? 'remove-shared' : 'delete',
        label: t(isRecipient ? 'readerRemoveShared' : 'readerDelete'),
        icon: isRecipient ? ListX : Trash2,
        isDestructive: true,
        onSelect: () => setAsking(true),
      },
    ],
    dialogs: (
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        variant="destructive"
        title={t(isRecipient ? 'readerRemoveSharedTitle' : 'readerDeleteTitle')}
        description={
          isRecipient ? t('readerRemoveSharedBody') : t('readerDeleteBody', { days: LOCAL_TRASH_RETENTION_DAYS })
        }
        cancelText={t('readerKeep')}
        confirmText={t(isRecipient ? 'readerRemoveSharedConfirm' : 'readerDelete')}
        onConfirm={remove}
      />
    ),
  }
}
