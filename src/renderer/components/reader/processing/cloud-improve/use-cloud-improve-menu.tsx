import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { useState } from 'react'
import { useRedoStatus } from '../redo/use-redo'
import { readerProcessingWords } from '../words'
import { undoCloudImprove, useCloudImproveOutcome } from './actions'
import { CloudImproveQuestion } from './CloudImproveQuestion'
import { cloudImproveMoreItems } from './cloud-improve-items'
import { useCloudImprove } from './use-cloud-improve'

/** Has the cloud transcribe a recording again that was made on this computer. */
export function useCloudImproveMenu({ id, detail }: OpenRecording): MoreMenuPart {
  const { t } = useT(readerProcessingWords)
  const { stagingId, status } = useCloudImprove(detail)
  const redo = useRedoStatus(stagingId)
  const [isAsking, setAsking] = useState(false)
  useCloudImproveOutcome(id, stagingId)

  const state = {
    clientStagingId: stagingId,
    isOwner: detail.isOwner,
    status,
    otherWorkRunning: Boolean(redo?.running),
  }
  const labels = { improve: t('cloudImprove'), undo: t('cloudImproveUndo') }
  return {
    items: cloudImproveMoreItems(state, labels, {
      open: () => setAsking(true),
      undo: () => stagingId && void undoCloudImprove(id, stagingId),
    }),
    dialogs: stagingId && <CloudImproveQuestion stagingId={stagingId} open={isAsking} onOpenChange={setAsking} />,
  }
}
