/*
 * Dresses the Radix dropdown menu in the app's look, leaving open state, keyboard and selection to
 * Radix. A root holds a trigger and a content panel, and the panel holds the entries, labels and
 * separators; a submenu repeats that pattern inside it. Panels are drawn in a portal, so a
 * scrolling or clipping parent does not cut them off. Shared class lists keep the entries aligned
 * across their kinds.
 */
import { Check, ChevronRight } from 'lucide-react'
import { DropdownMenu as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { ENTRY_CLASSES, FLOATING_PANEL_CLASSES, WINDOW_MARGIN } from './floating'
import { Kbd } from './Kbd'
import { returnLostFocus } from './take-lost-focus'

export const DropdownMenu = Primitive.Root
export const DropdownMenuTrigger = Primitive.Trigger
export const DropdownMenuRadioGroup = Primitive.RadioGroup
export const DropdownMenuSub = Primitive.Sub

/** `inset` lines an entry up with those that carry an icon or a mark. */
type WithInset<Props> = Props & { inset?: boolean }

const PANEL_CLASSES = [FLOATING_PANEL_CLASSES, 'min-w-48 p-1.5']
/**
 * At Tailwind's default scale this is 36 px of room. A mark starts at 10 px and is 16 px wide, so
 * it ends at 26 px and leaves 10 px before the text.
 */
const INSET_CLASSES = 'ps-9'
const MARK_CLASSES = 'absolute start-2.5 grid size-4 place-items-center text-tx2'

export function DropdownMenuContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  // `onCloseAutoFocus` comes after the spread props on purpose: the caller's handler is handed to
  // `returnLostFocus`, and would replace it if the order were turned round. The offset and margin
  // stand before them, so a caller can change those.
  return (
    <Primitive.Portal>
      <Primitive.Content
        sideOffset={4}
        collisionPadding={WINDOW_MARGIN}
        className={cn(PANEL_CLASSES, className)}
        {...props}
        onCloseAutoFocus={returnLostFocus(props.onCloseAutoFocus)}
      />
    </Primitive.Portal>
  )
}

/**
 * The offset of -6 makes up for the panel's own padding, so that the first entry lines up with the
 * one that opened it. Closing needs no focus handler here, as the outer panel has it.
 */
export function DropdownMenuSubContent({ className, ...props }: ComponentProps<typeof Primitive.SubContent>) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        sideOffset={4}
        alignOffset={-6}
        collisionPadding={WINDOW_MARGIN}
        className={cn(PANEL_CLASSES, 'shadow-[var(--qv-shadow),var(--qv-elev-3)]', className)}
        {...props}
      />
    </Primitive.Portal>
  )
}

interface DropdownMenuItemProps extends WithInset<ComponentProps<typeof Primitive.Item>> {
  variant?: 'default' | 'destructive'
}

/**
 * The destructive variant colours the whole entry, icon included, while the default one only dims
 * a direct child icon.
 */
export function DropdownMenuItem({ inset, variant = 'default', className, ...props }: DropdownMenuItemProps) {
  return (
    <Primitive.Item
      className={cn(
        ENTRY_CLASSES,
        variant === 'destructive' ? 'text-bad' : '[&>svg]:text-tx2',
        inset && INSET_CLASSES,
        className,
      )}
      {...props}
    />
  )
}

/**
 * The indent is there even when unticked, because Radix draws the indicator only for a ticked
 * entry and the text would otherwise jump.
 */
export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem className={cn(ENTRY_CLASSES, INSET_CLASSES, className)} {...props}>
      <Primitive.ItemIndicator className={MARK_CLASSES}>
        <Check />
      </Primitive.ItemIndicator>
      {children}
    </Primitive.CheckboxItem>
  )
}

/**
 * Needs a `DropdownMenuRadioGroup` around it: the mark shows on the entry whose `value` equals the
 * group's.
 */
export function DropdownMenuRadioItem({ className, children, ...props }: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem className={cn(ENTRY_CLASSES, INSET_CLASSES, className)} {...props}>
      <Primitive.ItemIndicator className={MARK_CLASSES}>
        <Check />
      </Primitive.ItemIndicator>
      {children}
    </Primitive.RadioItem>
  )
}

/**
 * The arrow is added after the children and pushed to the far edge. It is mirrored in
 * right-to-left text, where submenus open to the other side.
 */
export function DropdownMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: WithInset<ComponentProps<typeof Primitive.SubTrigger>>) {
  return (
    <Primitive.SubTrigger
      className={cn(ENTRY_CLASSES, 'data-[state=open]:bg-here [&>svg]:text-tx2', inset && INSET_CLASSES, className)}
      {...props}
    >
      {children}
      <ChevronRight className="ms-auto size-3.5 rtl:-scale-x-100" />
    </Primitive.SubTrigger>
  )
}

export function DropdownMenuLabel({ inset, className, ...props }: WithInset<ComponentProps<typeof Primitive.Label>>) {
  return (
    <Primitive.Label
      className={cn('px-2.5 pt-2 pb-1 text-note text-tx3', inset && INSET_CLASSES, className)}
      {...props}
    />
  )
}

export function DropdownMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cn('mx-2.5 my-1.5 h-px bg-fill', className)} {...props} />
}

/**
 * The automatic margin pushes the keys to the far end of the entry, so it belongs after the
 * entry's text.
 */
export function DropdownMenuShortcut({ className, ...props }: ComponentProps<typeof Kbd>) {
  return <Kbd className={cn('ms-auto ps-4', className)} {...props} />
}
