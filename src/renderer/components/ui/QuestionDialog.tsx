import type { ComponentProps, ReactNode } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './Dialog'

interface QuestionDialogProps extends Omit<ComponentProps<typeof DialogContent>, 'title'> {
  open?: boolean
  /** Without it, only an answer closes the dialog. */
  onOpenChange?(open: boolean): void
  title: ReactNode
  description: ReactNode
  /** The buttons with the answers. */
  children: ReactNode
}

/** Asks a question with answers of its own. For a plain yes or no there is `ConfirmDialog`. */
export function QuestionDialog({
  open = true,
  onOpenChange,
  title,
  description,
  children,
  ...content
}: QuestionDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent role="alertdialog" hideClose {...content}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription asChild>
            <div>{description}</div>
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>{children}</DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
