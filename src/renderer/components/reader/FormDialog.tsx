import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { FormEvent, ReactNode } from 'react'

interface FormDialogProps {
  title: string
  body: string
  /** The fields, and the progress of what was started. */
  children: ReactNode
  error?: string | null
  /** On the button that submits. */
  action: string
  canSubmit?: boolean
  isWorking?: boolean
  /** It cannot be closed now. */
  isLocked?: boolean
  onSubmit(): void
  onCancel(): void
}

/** Asks for what a piece of work needs, then starts it. Enter submits. */
export function FormDialog({
  title,
  body,
  children,
  error,
  action,
  canSubmit = true,
  isWorking = false,
  isLocked = false,
  onSubmit,
  onCancel,
}: FormDialogProps) {
  const { t } = useT(commonWords)

  function submit(event: FormEvent) {
    event.preventDefault()
    if (canSubmit && !isWorking) onSubmit()
  }

  return (
    <Dialog open onOpenChange={isLocked ? undefined : onCancel}>
      <DialogContent hideClose={isLocked}>
        <form onSubmit={submit} className="contents">
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
            <DialogDescription>{body}</DialogDescription>
          </DialogHeader>
          {children}
          {error && (
            <p role="alert" className="text-bad">
              {error}
            </p>
          )}
          <DialogFooter>
            <Button variant="ghost" onClick={onCancel} disabled={isLocked}>
              {t('cancel')}
            </Button>
            <Button type="submit" variant="main" disabled={!canSubmit} loading={isWorking}>
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
