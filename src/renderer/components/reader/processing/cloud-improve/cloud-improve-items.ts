import type { CloudImproveStatus } from '@bridge/namespaces/offline/cloud-improve'
import type { MoreMenuItem } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import { CloudCog, Undo2 } from 'lucide-react'

interface CloudImproveMenuState {
  clientStagingId: StagingId | null
  isOwner: boolean
  status: CloudImproveStatus | null
  otherWorkRunning: boolean
}

export function cloudImproveMoreItems(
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
