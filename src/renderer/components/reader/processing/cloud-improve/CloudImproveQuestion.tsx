import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import type { StagingId } from '@shared/ids'
import { startCloudImprove } from './actions'
import { CloudImproveDialog } from './CloudImproveDialog'

interface CloudImproveQuestionProps {
  stagingId: StagingId
  open: boolean
  onOpenChange(open: boolean): void
}

export function CloudImproveQuestion({ stagingId, open, onOpenChange }: CloudImproveQuestionProps) {
  const [start, isStarting] = useBusyAction(async () => {
    if (await startCloudImprove(stagingId)) onOpenChange(false)
  })
  return (
    <CloudImproveDialog
      clientStagingId={stagingId}
      open={open}
      onOpenChange={onOpenChange}
      onStart={() => void start()}
      starting={isStarting}
    />
  )
}
