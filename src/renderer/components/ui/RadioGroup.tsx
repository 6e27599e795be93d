import { RadioGroup as Primitive } from 'radix-ui'
import type { ComponentProps, KeyboardEvent } from 'react'
import { cn } from './cn'

interface RadioGroupProps<Value extends string>
  extends Omit<ComponentProps<typeof Primitive.Root>, 'value' | 'onValueChange'> {
  /** Null while none is chosen. */
  value: Value | null
  onValueChange: (value: Value) => void
}

const MOVING_KEYS = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End']

/** One of several. The choice follows the focus. */
export function RadioGroup<Value extends string>({ onValueChange, onKeyDown, ...props }: RadioGroupProps<Value>) {
  // The primitive moves the focus a moment later and picks only if an arrow key is still held then.
  function pickWhereFocusLands(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event)
    if (!MOVING_KEYS.includes(event.key)) return
    const group = event.currentTarget
    setTimeout(() => group.querySelector<HTMLElement>('[aria-checked="false"]:focus')?.click())
  }

  return (
    <Primitive.Root
      onValueChange={(value) => onValueChange(value as Value)}
      onKeyDown={pickWhereFocusLands}
      {...props}
    />
  )
}

export function Radio({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      className={cn(
        'peer relative inset-ring-[1.5px] inset-ring-tx3 size-4.5 shrink-0 rounded-round transition-shadow after:absolute after:-inset-1.75',
        'disabled:cursor-not-allowed disabled:opacity-50 aria-checked:inset-ring-[5.5px] aria-checked:inset-ring-acc',
        className,
      )}
      {...props}
    />
  )
}

/** An option with room for its reason, or for a picture. */
export function RadioCard({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      className={cn(
        'inset-ring inset-ring-line2 flex min-w-0 flex-col rounded-row bg-card px-3.5 py-3 text-start transition-shadow',
        'hover:not-aria-checked:inset-ring-tx3 disabled:pointer-events-none disabled:opacity-50 aria-checked:inset-ring-2 aria-checked:inset-ring-acctx',
        className,
      )}
      {...props}
    />
  )
}
