/*
 * Asks what to do with a finished recording that still stands in the way of a new one: open it,
 * discard it or record anyway. The session comes from the recording store, while the parent
 * decides when to ask. Discarding takes a second dialog, and recording anyway forgets the session
 * first.
 */
import { Button } from '@renderer/components/ui/Button'
import { DialogClose } from '@renderer/components/ui/Dialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { useT } from '@renderer/lib/i18n'
import { screenEditorHref } from '@renderer/lib/navigation/open-recording'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { forgetFinishedSession } from '@renderer/lib/screen/session/screen-recording'
import { useState } from 'react'
import { DiscardRecordingDialog } from './DiscardRecordingDialog'
import { screenTabWords } from './words'

interface UnsavedRecordingDialogProps {
  open: boolean
  onClose(): void
  /** The last recording is out of the way. */
  onRecord(): void
}

/** Asked before a new recording, as long as the last one was neither sent nor transcribed. */
export function UnsavedRecordingDialog({ open, onClose, onRecord }: UnsavedRecordingDialogProps) {
  const { t } = useT(screenTabWords)
  const goTo = useGoTo()
  const session = useScreenRecordingStore((recording) => recording.session)
  // True while the confirmation replaces the question. Since `open` is untouched, cancelling leads
  // back to the question.
  const [isDiscarding, setDiscarding] = useState(false)

  // Forgets first, so that the start behind onRecord does not meet the old session.
  function record() {
    forget()
    onRecord()
  }

  // Lets go of the session, then has the parent close the question. The confirmation calls it too,
  // once the discard is done.
  function forget() {
    forgetFinishedSession()
    onClose()
  }

  // Of the three buttons only the one for opening keeps the session, and without a session it
  // merely closes the dialog.
  return (
    <>
      <QuestionDialog
        open={open && !isDiscarding}
        onOpenChange={onClose}
        title={t('screenUnsavedTitle')}
        description={t('screenUnsavedBody')}
        hideClose={false}
      >
        <Button variant="ghost" className="me-auto" onClick={() => setDiscarding(true)}>
          {t('screenUnsavedDiscard')}
        </Button>
        <DialogClose asChild>
          <Button onClick={() => session && goTo(screenEditorHref(session.sessionId))}>{t('screenUnsavedOpen')}</Button>
        </DialogClose>
        <Button variant="main" onClick={record}>
          {t('screenUnsavedRecord')}
        </Button>
      </QuestionDialog>
      {session && (
        <DiscardRecordingDialog
          session={session}
          open={isDiscarding}
          onOpenChange={setDiscarding}
          onDiscarded={forget}
        />
      )}
    </>
  )
}
