import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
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

  const disabled = Boolean(status?.phase || redo?.running)
  const improve = { id: 'cloud-improve', label: t('cloudImprove'), icon: CloudCog, onSelect: () => setAsking(true) }
  const undo = {
    id: 'cloud-improve-undo',
    label: t('cloudImproveUndo'),
    icon: Undo2,
    onSelect: () => stagingId && void undoCloudImprove(id, stagingId),
  }
  const items = status?.undo ? [improve, undo] : [improve]
  return {
    items: stagingId && detail.isOwner ? items.map((item) => ({ ...item, disabled })) : [],
    dialogs: stagingId && <CloudImproveQuestion stagingId={stagingId} open={isAsking} onOpenChange={setAsking} />,
  }
}
