/*
 * Dresses the Radix select in the app's field and floating panel styles. `Select` holds the value
 * and the open state, which the other parts read from its context. The trigger shows the text of
 * the chosen item, and the content opens in a portal with the items in a scrolling viewport.
 */
import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn'
import { FIELD_CLASSES } from './field'
import { ENTRY_CLASSES, FLOATING_PANEL_CLASSES, WINDOW_MARGIN } from './floating'
import { returnLostFocus } from './take-lost-focus'

/**
 * Radix's root unchanged, so `value`, `onValueChange` and `disabled` go here and not on the
 * trigger.
 */
export const Select = Primitive.Root

interface SelectTriggerProps extends Omit<ComponentProps<typeof Primitive.Trigger>, 'children'> {
  /**
   * Shown while no value is chosen.
   */
  placeholder?: ReactNode
}

/**
 * `children` are left out of the props because the trigger fills itself with the value and a
 * chevron. A long value is cut off with an ellipsis, as `min-w-0` lets its span shrink.
 */
export function SelectTrigger({ placeholder, className, ...props }: SelectTriggerProps) {
  return (
    <Primitive.Trigger
      className={cn(FIELD_CLASSES, 'flex h-9 items-center gap-2 text-start data-placeholder:text-tx3', className)}
      {...props}
    >
      <span className="min-w-0 flex-1 truncate">
        <Primitive.Value placeholder={placeholder} />
      </span>
      <ChevronDown className="size-3.5 text-tx2" />
    </Primitive.Trigger>
  )
}

/**
 * Radix draws a scroll button only while there is more to see in its direction.
 */
const SCROLL_BUTTON_CLASSES = 'flex h-6 items-center justify-center text-tx3'

/**
 * The panel is at least as wide as its trigger and at most 400 px high, or less where the window
 * leaves less room. Both limits need `position="popper"`, which sets the two `--radix-popper`
 * variables.
 */
export function SelectContent({ className, children, ...props }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        position="popper"
        sideOffset={6}
        collisionPadding={WINDOW_MARGIN}
        className={cn(
          FLOATING_PANEL_CLASSES,
          'max-h-[min(400px,var(--radix-popper-available-height))] min-w-(--radix-popper-anchor-width)',
          className,
        )}
        {...props}
        onCloseAutoFocus={returnLostFocus(props.onCloseAutoFocus)}
      >
        <Primitive.ScrollUpButton className={SCROLL_BUTTON_CLASSES}>
          <ChevronUp className="size-3.5" />
        </Primitive.ScrollUpButton>
        <Primitive.Viewport className="p-1.5">{children}</Primitive.Viewport>
        <Primitive.ScrollDownButton className={SCROLL_BUTTON_CLASSES}>
          <ChevronDown className="size-3.5" />
        </Primitive.ScrollDownButton>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/**
 * What stands in `ItemText` is repeated in the trigger once chosen, so the check mark stays
 * outside it. `pe-9` reserves the room where the mark appears.
 */
export function SelectItem({ className, children, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item className={cn(ENTRY_CLASSES, 'pe-9', className)} {...props}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute end-2.5 text-tx2">
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  )
}

/**
 * Radix names the group by the label inside it, so screen readers announce the heading with its
 * items.
 */
export function SelectGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Primitive.Group>
      <Primitive.Label className="px-2.5 pt-3 pb-1 text-note text-tx3">{label}</Primitive.Label>
      {children}
    </Primitive.Group>
  )
}
