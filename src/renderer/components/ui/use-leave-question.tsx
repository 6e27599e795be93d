import { useT } from '@renderer/lib/i18n'
import { useState } from 'react'
import { ConfirmDialog } from './ConfirmDialog'
import { kitWords } from './words'

/** A key or a mouse button that leads to another page would throw away what was typed: it does nothing meanwhile. */
export function isWritingInDialog(): boolean {
  return document.querySelector('[data-unsaved]') !== null
}

/** For a dialog in which somebody writes: `leave` asks before it drops what was typed. Its content shows `question`. */
export function useLeaveQuestion(isChanged: boolean, onClose: () => void) {
  const { t } = useT(kitWords)
  const [isAsking, setAsking] = useState(false)
  // It has been saved meanwhile.
  if (isAsking && !isChanged) setAsking(false)
  const question = (
    <>
      {isChanged && <span hidden data-unsaved />}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={t('leaveTitle')}
        description={t('leaveBody')}
        confirmText={t('leaveYes')}
        cancelText={t('leaveNo')}
        variant="destructive"
        onConfirm={onClose}
      />
    </>
  )
  return {
    leave: () => (isChanged ? setAsking(true) : onClose()),
    question,
    /** For `onInteractOutside`: a click beside the dialog must not throw away what was typed. */
    keepOpen(event: Event) {
      if (isChanged) event.preventDefault()
    },
  }
}
