/*
 * Gives Radix popovers the app's floating look and its handling of focus on closing. The parts
 * without styling are passed on as they are.
 */
import { Popover as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { FLOATING_PANEL_CLASSES, WINDOW_MARGIN } from './floating'
import { returnLostFocus } from './take-lost-focus'

export const Popover = Primitive.Root
export const PopoverTrigger = Primitive.Trigger
export const PopoverAnchor = Primitive.Anchor
export const PopoverClose = Primitive.Close

export function PopoverContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  // `onCloseAutoFocus` comes after the spread: otherwise a caller's handler would replace the
  // wrapper instead of being handed to it.
  return (
    <Primitive.Portal>
      <Primitive.Content
        sideOffset={6}
        collisionPadding={WINDOW_MARGIN}
        className={cn(FLOATING_PANEL_CLASSES, 'w-72 p-4', className)}
        {...props}
        onCloseAutoFocus={returnLostFocus(props.onCloseAutoFocus)}
      />
    </Primitive.Portal>
  )
}

/** For `onOpenAutoFocus`: the panel itself gets the focus, not the first control in it. */
export function focusPanel(event: Event): void {
  // Preventing the default stops Radix from moving the focus to the first control.
  event.preventDefault()
  if (event.target instanceof HTMLElement) event.target.focus()
}
