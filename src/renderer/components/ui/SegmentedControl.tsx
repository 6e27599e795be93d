/*
 * Lays a radio group out as a row of segments on one shared track. It builds on the `RadioGroup`
 * wrapper, so the arrow keys, Home and End pick as they move the focus.
 */
import { RadioGroup as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { RadioGroup } from './RadioGroup'

/** One of a few short choices, side by side. */
export function SegmentedControl<Value extends string>({
  className,
  ...props
}: ComponentProps<typeof RadioGroup<Value>>) {
  return (
    <RadioGroup
      className={cn('inline-flex max-w-full flex-wrap rounded-[10px] bg-muted p-0.75', className)}
      {...props}
    />
  )
}

/**
 * Must stand inside a `SegmentedControl` or another Radix radio group, whose context tells it
 * whether it is checked.
 */
export function Segment({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      className={cn(
        'inline-flex h-7 items-center gap-1.5 whitespace-nowrap rounded-chip px-2.75 font-label text-small text-tx2 transition',
        'hover:text-tx disabled:pointer-events-none disabled:opacity-50 aria-checked:bg-raise aria-checked:text-tx aria-checked:shadow-knob',
        className,
      )}
      {...props}
    />
  )
}
