import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { EditedSession } from '@renderer/lib/recording/screen-recording-store'
import { discardSession } from '@renderer/lib/screen/session/stored-sessions'
import { clockText } from '@shared/time/clock'
import { screenTabWords } from './words'

interface DiscardRecordingDialogProps {
  session: EditedSession
  /** For the video of a meeting, which stays. */
  title?: string
  /** For one that the library has, too. */
  description?: string
  open: boolean
  onOpenChange(open: boolean): void
  onDiscarded(): void
}

export function DiscardRecordingDialog({ session, description, onDiscarded, ...dialog }: DiscardRecordingDialogProps) {
  const { t } = useT(screenTabWords)
  async function discard() {
    try {
      await discardSession(session.sessionId)
    } catch (error) {
      console.error('[ScreenRecordingTab] the recording was not discarded:', error)
      notify('error', t('screenDiscardFailed'))
      return false
    }
    onDiscarded()
    return true
  }

  return (
    <ConfirmDialog
      title={t('screenDiscardTitle')}
      {...dialog}
      description={description ?? t('screenDiscardBody', { length: clockText(session.duration) })}
      confirmText={t('screenDiscardConfirm')}
      variant="destructive"
      onConfirm={discard}
    />
  )
}
