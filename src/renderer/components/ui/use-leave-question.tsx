import { useT } from '@renderer/lib/i18n'
import { useEffect, useEffectEvent, useState } from 'react'
import { ConfirmDialog } from './ConfirmDialog'
import { kitWords } from './words'

type Go = () => void

/** How to ask in each dialog with unsaved text, the newest last. */
const questions = new Set<(go: Go) => void>()

/** A key or a mouse button that leads to another page would throw away what was typed: it does nothing meanwhile. */
export function isWritingInDialog(): boolean {
  return questions.size > 0
}

/** For what leads to another page and must not be ignored. Whoever is writing in a dialog is asked there before `go`. */
export function leaveDialogThen(go: Go): void {
  const ask = [...questions].at(-1)
  if (ask) ask(go)
  else go()
}

/** For a dialog in which somebody writes: `leave` asks before it drops what was typed. Its content shows `question`. */
export function useLeaveQuestion(isChanged: boolean, onClose: () => void) {
  const { t } = useT(kitWords)
  /** What follows a yes. Null while nothing is asked. */
  const [next, setNext] = useState<{ go?: Go } | null>(null)
  // It has been saved meanwhile.
  if (next && !isChanged) setNext(null)
  const question = (
    <>
      {isChanged && <UnsavedText onLeave={(go) => setNext({ go })} />}
      <ConfirmDialog
        open={next !== null}
        onOpenChange={(isOpen) => !isOpen && setNext(null)}
        title={t('leaveTitle')}
        description={t('leaveBody')}
        confirmText={t('leaveYes')}
        cancelText={t('leaveNo')}
        variant="destructive"
        onConfirm={() => {
          onClose()
          next?.go?.()
        }}
      />
    </>
  )
  return {
    leave: () => (isChanged ? setNext({}) : onClose()),
    question,
    /** For `onInteractOutside`: a click beside the dialog must not throw away what was typed. */
    keepOpen(event: Event) {
      if (isChanged) event.preventDefault()
    },
  }
}

/** Part of the question, and so there only while the dialog is. */
function UnsavedText({ onLeave }: { onLeave(go: Go): void }) {
  const leave = useEffectEvent(onLeave)
  useEffect(() => {
    const ask = (go: Go) => leave(go)
    questions.add(ask)
    return () => void questions.delete(ask)
  }, [])
  return null
}
