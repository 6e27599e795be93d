import { commonWords, useT } from '@renderer/lib/i18n'
import { type ReactNode, useRef } from 'react'
import { Button } from './Button'
import { DialogClose } from './Dialog'
import { QuestionDialog } from './QuestionDialog'
import { isFocusLost } from './take-lost-focus'
import { useBusyAction } from './use-busy-action'

interface ConfirmDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  title?: string
  description: ReactNode
  confirmText?: string
  cancelText?: string
  /**
   * A promise keeps the dialog open and busy until it settles, and one of `false` keeps it open after that too.
   * The handler must report a failure.
   */
  onConfirm: () => unknown
  variant?: 'default' | 'destructive'
  /** Places the focus afterwards, when what opened the dialog may be gone. */
  onCloseAutoFocus?: (event: Event) => void
}

export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmText,
  cancelText,
  onConfirm,
  variant = 'default',
  onCloseAutoFocus,
}: ConfirmDialogProps) {
  const { t } = useT(commonWords)
  const cancelButton = useRef<HTMLButtonElement>(null)
  const [confirm, isBusy] = useBusyAction(async () => {
    try {
      const outcome = onConfirm()
      if (outcome instanceof Promise && (await outcome) === false) return
    } catch (error) {
      console.error('[ConfirmDialog] the confirmed action failed:', error)
    }
    onOpenChange(false)
  })

  function focusSafeButton(event: Event) {
    event.preventDefault()
    cancelButton.current?.focus()
  }

  return (
    <QuestionDialog
      open={open}
      onOpenChange={isBusy ? undefined : onOpenChange}
      title={title ?? t('areYouSure')}
      description={description}
      onOpenAutoFocus={focusSafeButton}
      onCloseAutoFocus={(event) => isFocusLost() && onCloseAutoFocus?.(event)}
    >
      <DialogClose asChild>
        <Button ref={cancelButton} disabled={isBusy}>
          {cancelText ?? t('cancel')}
        </Button>
      </DialogClose>
      {/* While it fades out the dialog is still on screen, where the second half of a double click would land. */}
      <Button
        variant={variant === 'destructive' ? 'danger' : 'main'}
        loading={isBusy}
        onClick={open ? confirm : undefined}
      >
        {confirmText ?? t('confirm')}
      </Button>
    </QuestionDialog>
  )
}
