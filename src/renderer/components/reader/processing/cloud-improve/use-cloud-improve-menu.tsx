import type { CloudImproveStatus } from '@bridge/namespaces/offline/cloud-improve'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuItem, MoreMenuPart } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import { CloudCog, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useRedoStatus } from '../redo/use-redo'
import { readerProcessingWords } from '../words'
import { undoCloudImprove, useCloudImproveOutcome } from './actions'
import { CloudImproveQuestion } from './CloudImproveQuestion'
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

interface CloudImproveMenuState {
  clientStagingId: StagingId | null
  isOwner: boolean
  status: CloudImproveStatus | null
  otherWorkRunning: boolean
}

function cloudImproveMoreItems(
  { clientStagingId, isOwner, status, otherWorkRunning }: CloudImproveMenuState,
  labels: { improve: string; undo: string },
  actions: { open(): void; undo(): void },
): MoreMenuItem[] {
  if (!clientStagingId || !isOwner) return []
  const disabled = Boolean(status?.phase) || otherWorkRunning
  const undo = { disabled, id: 'cloud-improve-undo', label: labels.undo, icon: Undo2, onSelect: actions.undo }
  return [
    { disabled, id: 'cloud-improve', label: labels.improve, icon: CloudCog, onSelect: actions.open },
    ...(status?.undo ? [undo] : []),
  ]
}
