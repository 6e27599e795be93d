import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { NOTES_PANEL_TITLE } from '@renderer/lib/navigation/notes-panel'
import { notify } from '@renderer/lib/notify'
import { useSubscription } from '@renderer/lib/use-subscription'
import { preserveDiscard } from '@renderer/meeting/session/discard'
import { handleStopMenuSelect } from '@renderer/meeting/session/exit-choice'
import { useIsSaving } from '@renderer/meeting/session/follow-save'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useEffect, useState } from 'react'
import { windowWords } from '../words'

const logged = logFailure('[Meeting] The notes panel could not reach its window:')

/** For the notes panel's window, on every route: it closes only once its recording and its saves have ended. */
export default function PanelCloseGuard() {
  const { t } = useT(windowWords)
  const isLive = useMeetingStore((meeting) => isLiveMeetingStatus(meeting.status))
  const title = useMeetingStore((meeting) => meeting.title) || NOTES_PANEL_TITLE
  const isBusy = useIsSaving() || isLive
  const [closing, setClosing] = useState<'asking' | 'waiting' | null>(null)

  useEffect(() => {
    if (title) document.title = title
  }, [title])

  useEffect(() => {
    if (closing && !isBusy) void finalizeClose().catch(logged)
    else desktop.meeting.setRecording(isBusy).catch(logged)
  }, [closing, isBusy])

  useSubscription(desktop.meeting.onPanelCloseRequested, () => {
    const { stoppedAt, isDiscarding } = useMeetingSession.getState()
    if (isLive && stoppedAt === null && !isDiscarding) return setClosing('asking')
    void preserveDiscard()
    closeWhenDone()
  })

  function closeWhenDone(): void {
    setClosing('waiting')
    notify('progress', t('exitCloseWaits'), { id: 'panel-close' })
  }

  function keepRecording(): void {
    // The dialog also closes after its confirmation.
    if (useMeetingSession.getState().stoppedAt !== null) return
    setClosing(null)
    desktop.meeting.panelCloseConfirmed(false).catch(logged)
  }

  return (
    <ConfirmDialog
      open={closing === 'asking'}
      title={t('exitCloseTitle')}
      description={t('exitCloseBody')}
      cancelText={t('exitKeepRecording')}
      confirmText={t('exitCloseConfirm')}
      onOpenChange={keepRecording}
      onConfirm={() => {
        handleStopMenuSelect('enhance', { from: 'modal', isSingleStop: true })
        closeWhenDone()
      }}
    />
  )
}

async function finalizeClose(): Promise<void> {
  await desktop.meeting.stop(useMeetingStore.getState().meetingSessionId ?? undefined).catch(logged)
  await desktop.meeting.panelCloseConfirmed(true)
}
