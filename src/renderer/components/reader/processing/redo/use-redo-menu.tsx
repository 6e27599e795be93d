import type { RedoBackupKind } from '@bridge/namespaces/offline/redo'
import { useT } from '@renderer/lib/i18n'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { isWrittenHere, type OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuItem, MoreMenuPart } from '@renderer/lib/reader/page'
import { AudioLines, FileText, RotateCcw, Sparkles, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useWriterHere } from '../../summary/use-local-chapters'
import { readerProcessingWords } from '../words'
import { RedoLocalDialog } from './RedoLocalDialog'
import { startRedo, undoRedo, useRedoOutcome, useRedoStatus } from './use-redo'

const UNDO = { summary: 'redoUndoSummary', speakers: 'redoUndoSpeakers', transcript: 'redoUndoTranscript' } as const

/** "Redo on this computer". Once the text is in the cloud too, only the summary: the cloud has the other parts. */
export function useRedoMenu(recording: OpenRecording): MoreMenuPart {
  const { t } = useT(readerProcessingWords)
  const { detail } = recording
  const stagingId = useWriterHere(detail)
  const status = useRedoStatus(stagingId)
  const isWriting = useOfflineEnrichStore(({ runs }) => stagingId !== null && runs[stagingId]?.state === 'running')
  const [mode, setMode] = useState<RedoBackupKind | null>(null)
  useRedoOutcome(recording)
  if (!stagingId) return { items: [] }

  const disabled = Boolean(status?.running) || isWriting || detail.local?.isEnriching === true
  const item = (mode: RedoBackupKind, label: string, icon: MoreMenuItem['icon']): MoreMenuItem => ({
    disabled,
    id: `redo-${mode}`,
    label,
    icon,
    onSelect: () => setMode(mode),
  })
  const items = [item('summary', t('redoSummary'), Sparkles)]
  if (!status?.inCloud) {
    items.push(item('speakers', t('redoSpeakers'), AudioLines), item('transcript', t('redoTranscript'), FileText))
  }
  const replaced = status?.undo?.kind
  // An earlier summary would take the place of one that is newer than the redo.
  if (replaced && (replaced !== 'summary' || isWrittenHere(recording))) {
    const onSelect = () => void undoRedo(stagingId)
    items.push({ disabled, id: 'redo-undo', label: t(UNDO[replaced]), icon: Undo2, onSelect })
  }
  return {
    items: detail.isOwner ? items : [],
    submenu: { id: 'redo', label: t('redoSection'), icon: RotateCcw },
    dialogs: mode && (
      <RedoLocalDialog
        recording={recording}
        mode={mode}
        onClose={() => setMode(null)}
        onStart={(request) => startRedo(recording, stagingId, request)}
      />
    ),
  }
}
