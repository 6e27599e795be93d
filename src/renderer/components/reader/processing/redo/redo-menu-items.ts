import type { RedoBackupKind, RedoStatus } from '@bridge/namespaces/offline/redo'
import type { MoreMenuItem } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import { AudioLines, FileText, Sparkles, Undo2 } from 'lucide-react'

interface RedoMenuState {
  clientStagingId: StagingId | null
  isOwner: boolean
  status: RedoStatus | null
  summaryRunning: boolean
}

interface RedoMenuLabels extends Record<RedoBackupKind, string> {
  undo: Record<RedoBackupKind, string>
}

interface RedoMenuActions {
  open(mode: RedoBackupKind): void
  undo(): void
}

/** Of a recording with a copy in the cloud, only the summary is redone here: the cloud has the other parts. */
export function redoMoreItems(
  { clientStagingId, isOwner, status, summaryRunning }: RedoMenuState,
  labels: RedoMenuLabels,
  actions: RedoMenuActions,
): MoreMenuItem[] {
  if (!clientStagingId || !isOwner) return []
  const disabled = Boolean(status?.running) || summaryRunning
  const item = (mode: RedoBackupKind, icon: MoreMenuItem['icon']): MoreMenuItem => ({
    disabled,
    id: `redo-${mode}`,
    label: labels[mode],
    icon,
    onSelect: () => actions.open(mode),
  })
  return [
    item('summary', Sparkles),
    ...(status?.inCloud ? [] : [item('speakers', AudioLines), item('transcript', FileText)]),
    ...(status?.undo
      ? [{ disabled, id: 'redo-undo', label: labels.undo[status.undo.kind], icon: Undo2, onSelect: actions.undo }]
      : []),
  ]
}
