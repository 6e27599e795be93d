import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { IconButton } from '@renderer/components/ui/IconButton'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { askExportPath } from '@renderer/lib/export/export-to-file'
import { useT } from '@renderer/lib/i18n'
import { withPictures } from '@renderer/lib/note-pictures'
import { notify } from '@renderer/lib/notify'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { Download } from 'lucide-react'
import { windowWords } from '../words'

export function ExportBar({ getNotes }: { getNotes(): string }) {
  const { t } = useT(windowWords)
  const savedNotes = useMeetingStore((meeting) => meeting.enhancedNotes) ?? ''

  async function exportNotes(): Promise<void> {
    try {
      const filePath = await askExportPath(useMeetingStore.getState().title || t('meetingAppUntitled'), 'md')
      if (!filePath) return
      const content = await withPictures(stripAiMarkers(getNotes()))
      const written = await desktop.file.write({ filePath, content, encoding: 'utf-8' })
      if (!written.success) throw new Error(written.error)
    } catch (error) {
      notify('error', t('meetingAppExportFailed'), { body: explainError(error) })
    }
  }

  return (
    <div className="flex items-center">
      <CopyButton markdown content={stripAiMarkers(savedNotes)} tooltip={t('meetingAppCopyNotes')} />
      <IconButton size="sm" label={t('meetingAppExportMarkdown')} onClick={exportNotes}>
        <Download className="size-3.5" />
      </IconButton>
    </div>
  )
}
