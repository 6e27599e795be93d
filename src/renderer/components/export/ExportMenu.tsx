/*
 * Joins the export menu to the preview sheet for one recording. The sheet stands beside the menu,
 * not inside its content, and its open state is kept here, so it doesn't depend on the menu
 * staying open.
 */
import { Button } from '@renderer/components/ui/Button'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { Download } from 'lucide-react'
import { useState } from 'react'
import { ExportMenuItems } from './ExportMenuItems'
import { ExportPreviewSheet } from './ExportPreviewSheet'
import { exportSheetWords } from './words'

/** The reader's Export button, with its menu and the sheet behind it. */
export function ExportMenu({ recording: { id, title } }: { recording: OpenRecording }) {
  const { t } = useT(exportSheetWords)
  // Set by the menu's last entry, and also by a quick format when the chosen sections would leave
  // the file empty. The sheet itself resets it through `onOpenChange`.
  const [isSheetOpen, setSheetOpen] = useState(false)
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost">
            <Download className="size-4" />
            {t('exportMenu')}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <ExportMenuItems transcriptId={id} transcriptName={title} onOpenSheet={() => setSheetOpen(true)} />
        </DropdownMenuContent>
      </DropdownMenu>
      <ExportPreviewSheet open={isSheetOpen} onOpenChange={setSheetOpen} transcriptId={id} transcriptName={title} />
    </>
  )
}
