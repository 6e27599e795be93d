/*
 * Asks before a screenshot is deleted, then deletes it and tells the caller. The open state stays
 * with the caller and is passed through to the confirm dialog.
 */
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { deleteScreenshot } from '@renderer/lib/screen/shots/picture'
import { shotWords } from './words'

interface DeleteShotDialogProps {
  sessionId: string
  screenshotId: string
  open: boolean
  onOpenChange(open: boolean): void
  onDeleted(): void
}

export function DeleteShotDialog({ sessionId, screenshotId, onDeleted, ...dialog }: DeleteShotDialogProps) {
  const { t } = useT(shotWords)
  async function remove() {
    try {
      await deleteScreenshot(sessionId, screenshotId)
    } catch (error) {
      console.error('[ScreenshotViewer] the screenshot was not deleted:', error)
      notify('error', t('shotViewerDeleteFailed'))
      // Tells the confirm dialog that the deletion failed; onDeleted is not called then.
      return false
    }
    // Runs after the deletion has succeeded, so the caller may move on to another screenshot.
    onDeleted()
    return true
  }

  return (
    <ConfirmDialog
      {...dialog}
      title={t('shotViewerDeleteTitle')}
      description={t('shotViewerDeleteBody')}
      confirmText={t('shotViewerDelete')}
      variant="destructive"
      onConfirm={remove}
    />
  )
}
