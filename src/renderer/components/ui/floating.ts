/**
 * Whatever floats beside a trigger fades and grows in from the trigger's side. It goes at once: while it faded out, it
 * would take an Escape that is meant for the dialog or page below.
 */
export const FLOATING_MOTION_CLASSES = [
  'origin-(--radix-popper-transform-origin) animate-pop-in data-[state=closed]:animate-none',
  'data-[side=bottom]:[--from-y:-4px] data-[side=top]:[--from-y:4px]',
  'data-[side=left]:[--from-x:4px] data-[side=right]:[--from-x:-4px]',
]

export const FLOATING_PANEL_CLASSES = [
  'z-menu max-h-(--radix-popper-available-height) max-w-(--radix-popper-available-width) overflow-y-auto',
  'rounded-menu bg-pop text-tx text-ui shadow-pop outline-none',
  FLOATING_MOTION_CLASSES,
]

/** A row of a menu or of a select's list. */
export const ENTRY_CLASSES = [
  'relative flex min-h-8.5 select-none items-center gap-2.5 rounded-chip px-2.5 py-1.5 outline-none',
  'data-disabled:pointer-events-none data-highlighted:bg-here data-disabled:opacity-50',
]

/**
 * For the `onInteractOutside` of a dialog or sheet: Undo in a toast about it leaves it open. A popover closes, or the
 * list of activities would cover the page to which a toast leads.
 */
export function keepOpenForToasts<Outside extends Event>(onInteractOutside?: (event: Outside) => void) {
  return (event: Outside): void => {
    onInteractOutside?.(event)
    if (event.target instanceof Element && event.target.closest('[data-sonner-toast]')) event.preventDefault()
  }
}

/** How near a floating panel may come to the window's edge, in pixels. */
export const WINDOW_MARGIN = 8
