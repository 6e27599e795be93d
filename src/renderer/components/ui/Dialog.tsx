import { commonWords, useT } from '@renderer/lib/i18n'
import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { Button } from './Button'
import { cn } from './cn'
import { keepOpenForToasts } from './floating'
import { useReturnFocus } from './use-return-focus'

export const Dialog = Primitive.Root
export const DialogTrigger = Primitive.Trigger
export const DialogClose = Primitive.Close

export function DialogOverlay({ className, ...props }: ComponentProps<typeof Primitive.Overlay>) {
  return (
    <Primitive.Overlay
      data-dialog-overlay
      className={cn(
        'fixed inset-0 z-dialog animate-fade-in bg-scrim data-[state=closed]:animate-fade-out',
        // The title bar stays free, so that the window buttons work.
        'in-[body:has([data-title-bar])]:top-titlebar',
        className,
      )}
      {...props}
    >
      {/* Without a title bar, the top edge must go on moving the window. Such a press does not close the dialog. */}
      <div
        data-window-drag
        className="in-[body:has([data-title-bar])]:hidden h-titlebar"
        onPointerDown={(event) => event.stopPropagation()}
      />
    </Primitive.Overlay>
  )
}

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  /** For a dialog whose own buttons are the only ways out. */
  hideClose?: boolean
}

export function DialogContent(props: DialogContentProps) {
  return (
    <Primitive.Portal>
      <DialogOverlay />
      <OpenDialog {...props} />
    </Primitive.Portal>
  )
}

function OpenDialog({ hideClose = false, className, children, ...props }: DialogContentProps) {
  const focusHandlers = useReturnFocus(props)
  return (
    <Primitive.Content
      className={cn(
        'fixed inset-0 z-dialog m-auto flex h-fit max-h-[calc(100%-var(--kept-free,48px))] w-[calc(100%-48px)] max-w-115 flex-col gap-4',
        // Below the title bar also when it needs the whole height.
        'in-[body:has([data-title-bar])]:top-titlebar',
        'in-[body:has([data-title-bar])]:[--kept-free:calc(var(--qv-titlebar)+32px)]',
        // Captions float over the lower part of the screen. On a laptop they take 220 px of it.
        'in-data-captions-open:mt-4 in-data-captions-open:max-h-[max(60%,calc(100%-300px))]',
        'overflow-y-auto rounded-window bg-pop p-6.5 pb-5.5 text-tx shadow-pop outline-none',
        'animate-panel-in [--from-y:8px] data-[state=closed]:animate-pop-out',
        className,
      )}
      {...props}
      {...focusHandlers}
      onInteractOutside={keepOpenForToasts(props.onInteractOutside)}
    >
      {children}
      {!hideClose && <DialogCornerClose />}
    </Primitive.Content>
  )
}

/** The button has no tooltip, which would take the first Escape for itself. */
export function DialogCornerClose() {
  const { t } = useT(commonWords)
  return (
    <Primitive.Close asChild>
      <Button variant="ghost" size="icon-sm" aria-label={t('close')} className="absolute end-4 top-4">
        <X />
      </Button>
    </Primitive.Close>
  )
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-2', className)} {...props} />
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('wrap-anywhere pe-5 font-strong text-lead', className)} {...props} />
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description className={cn('wrap-anywhere text-pretty text-tx2', className)} {...props} />
}

/** The buttons of a dialog, the main action last. */
export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('mt-2 flex flex-wrap justify-end gap-3', className)} {...props} />
}
