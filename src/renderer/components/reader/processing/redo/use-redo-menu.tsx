import type { RedoBackupKind } from '@bridge/namespaces/offline/redo'
import { useT } from '@renderer/lib/i18n'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { useWriterHere } from '../../summary/use-local-chapters'
import { readerProcessingWords } from '../words'
import { RedoLocalDialog } from './RedoLocalDialog'
import { redoMoreItems } from './redo-menu-items'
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
