import { DropdownMenuItem, DropdownMenuSeparator } from '@renderer/components/ui/DropdownMenu'
import { logFailure } from '@renderer/lib/desktop'
import { buildExportContentFromDetail } from '@renderer/lib/export/content'
import { readPrefs, toExportOptions } from '@renderer/lib/export/preferences'
import { saveExport } from '@renderer/lib/export/save'
import { useT } from '@renderer/lib/i18n'
import { fetchTranscriptDetail } from '@renderer/lib/library/detail'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { FORMAT_META } from './formats'
import { exportSheetWords } from './words'

const QUICK_FORMATS = ['txt', 'docx', 'pdf'] as const

interface ExportMenuItemsProps {
  transcriptId: string
  transcriptName: string
  onOpenSheet(): void
}

/** For a menu: the usual formats at once, with the sections that were chosen last, and the way to the sheet. */
export function ExportMenuItems({ transcriptId, transcriptName, onOpenSheet }: ExportMenuItemsProps) {
  const { t } = useT(exportSheetWords)

  async function saveNow(format: (typeof QUICK_FORMATS)[number]): Promise<void> {
    const detail = isLocalOnlyTranscriptId(transcriptId)
      ? await fetchTranscriptDetail(transcriptId).catch(logFailure('[export] the recording could not be read:'))
      : null
    await saveExport({
      transcriptId,
      name: transcriptName,
      format,
      options: toExportOptions(readPrefs()),
      localContent: detail && buildExportContentFromDetail(detail, transcriptName),
    })
  }

  return (
    <>
      {QUICK_FORMATS.map((format) => {
        const { icon: Icon, name } = FORMAT_META[format]
        return (
          <DropdownMenuItem key={format} onSelect={() => void saveNow(format)}>
            <Icon />
            {t(name)}
          </DropdownMenuItem>
        )
      })}
      <DropdownMenuSeparator />
      <DropdownMenuItem inset onSelect={onOpenSheet}>
        {t('exportMenuMore')}
      </DropdownMenuItem>
    </>
  )
}
