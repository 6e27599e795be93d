import type { RedoBackupKind, RedoStatus } from '@bridge/namespaces/offline/redo'
import { useT } from '@renderer/lib/i18n'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { isWrittenHere, type OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuItem, MoreMenuPart } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import { AudioLines, FileText, RotateCcw, Sparkles, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useWriterHere } from '../../summary/use-local-chapters'
import { readerProcessingWords } from '../words'
import { RedoLocalDialog } from './RedoLocalDialog'
import { startRedo, undoRedo, useRedoOutcome, useRedoStatus } from './use-redo'

/** "Redo on this computer" */
export function useRedoMenu(recording: OpenRecording): MoreMenuPart {
  const { t } = useT(readerProcessingWords)
  const { detail } = recording
  const stagingId = useWriterHere(detail)
  const status = useRedoStatus(stagingId)
  const isWriting = useOfflineEnrichStore(({ runs }) => stagingId !== null && runs[stagingId]?.state === 'running')
  const [mode, setMode] = useState<RedoBackupKind | null>(null)
  useRedoOutcome(recording)

  const labels = {
    summary: t('redoSummary'),
    speakers: t('redoSpeakers'),
    transcript: t('redoTranscript'),
    undo: {
      summary: t('redoUndoSummary'),
      speakers: t('redoUndoSpeakers'),
      transcript: t('redoUndoTranscript'),
    },
  }
  const state = {
    clientStagingId: stagingId,
    isOwner: detail.isOwner,
    status,
    // It would take the place of a summary that is newer than the redo.
    mayUndo: status?.undo?.kind !== 'summary' || isWrittenHere(recording),
    summaryRunning: isWriting || detail.local?.isEnriching === true,
  }
  return {
    items: redoMoreItems(state, labels, {
      open: setMode,
      undo: () => stagingId && void undoRedo(stagingId),
    }),
    submenu: { id: 'redo', label: t('redoSection'), icon: RotateCcw },
    dialogs: stagingId && mode && (
      <RedoLocalDialog
        recording={recording}
        mode={mode}
        onClose={() => setMode(null)}
        onStart={(request) => startRedo(recording, stagingId, request)}
      />
    ),
  }
}

interface RedoMenuState {
  clientStagingId: StagingId | null
  isOwner: boolean
  status: RedoStatus | null
  mayUndo: boolean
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
function redoMoreItems(
  { clientStagingId, isOwner, status, mayUndo, summaryRunning }: RedoMenuState,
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
    ...(status?.undo && mayUndo
      ? [{ disabled, id: 'redo-undo', label: labels.undo[status.undo.kind], icon: Undo2, onSelect: actions.undo }]
      : []),
  ]
}
