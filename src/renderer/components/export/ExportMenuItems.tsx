import { DropdownMenuItem, DropdownMenuSeparator } from '@renderer/components/ui/DropdownMenu'
import { readExportContent } from '@renderer/lib/export/content'
import { readPrefs, toExportOptions } from '@renderer/lib/export/preferences'
import { saveExport } from '@renderer/lib/export/save'
import { useT } from '@renderer/lib/i18n'
import { hasSection } from '@shared/export/document'
import { includedSections } from '@shared/export/options'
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
    const localContent = await readExportContent(transcriptId, transcriptName)
    const options = toExportOptions(readPrefs(), (section) => !localContent || hasSection(section, localContent))
    // The file would hold nothing but its title. The sheet says so, and shows what else there is.
    if (includedSections(options).length === 0) return onOpenSheet()
    await saveExport({ transcriptId, name: transcriptName, format, options, localContent })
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
