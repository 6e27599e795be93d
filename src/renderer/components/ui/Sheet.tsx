/*
 * A modal panel at the side of the window, built from the same Radix dialog as `Dialog`. The root,
 * trigger, title and other plain parts are the dialog's own under new names; the overlay and the
 * panel differ in layer, place and motion. `SheetContent` puts both into a portal.
 */
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { DialogCornerClose, DialogOverlay } from './Dialog'
import { keepOpenForToasts } from './floating'
import { useReturnFocus } from './use-return-focus'

export {
  Dialog as Sheet,
  DialogClose as SheetClose,
  DialogDescription as SheetDescription,
  DialogHeader as SheetHeader,
  DialogTitle as SheetTitle,
  DialogTrigger as SheetTrigger,
} from './Dialog'

/**
 * Only the layer changes: `z-sheet` goes through `cn`, so it replaces another `z-` class.
 */
function SheetOverlay({ className, ...props }: ComponentProps<typeof DialogOverlay>) {
  return <DialogOverlay className={cn('z-sheet', className)} {...props} />
}

/** A panel of the window's height, at the side where lines end. */
export function SheetContent(props: ComponentProps<typeof Primitive.Content>) {
  // The portal mounts its children only while the sheet is open or animating out, so the hook in
  // `OpenSheet` starts afresh with each opening.
  return (
    <Primitive.Portal>
      <SheetOverlay />
      <OpenSheet {...props} />
    </Primitive.Portal>
  )
}

function OpenSheet({ className, children, ...props }: ComponentProps<typeof Primitive.Content>) {
  const focusHandlers = useReturnFocus(props)
  // The focus handlers and `onInteractOutside` follow the spread so that a caller's versions
  // cannot displace them. The hook and `keepOpenForToasts` receive the caller's versions instead.
  return (
    <Primitive.Content
      className={cn(
        'fixed inset-y-2 end-2 z-sheet flex w-105 max-w-[calc(100%-16px)] flex-col gap-5 overflow-y-auto',
        // Below the title bar, where a second click on its cross would close the window.
        'in-[body:has([data-title-bar])]:top-titlebar',
        'rounded-window bg-pop p-6.5 text-tx shadow-pop outline-none',
        'animate-panel-in [--from-scale:1] [--from-x:8px] data-[state=closed]:animate-pop-out rtl:[--from-x:-8px]',
        className,
      )}
      {...props}
      {...focusHandlers}
      onInteractOutside={keepOpenForToasts(props.onInteractOutside)}
    >
      {children}
      <DialogCornerClose />
    </Primitive.Content>
  )
}
