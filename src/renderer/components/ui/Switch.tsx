/*
 * A Radix switch with a sliding knob, whose invisible `after` layer widens the clickable area by 6
 * px on every side.
 */
import { Switch as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'

export function Switch({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // The track is 36 px wide: 2 px padding, a 16 px knob, 16 px of travel and 2 px padding.
  return (
    <Primitive.Root
      className={cn(
        'peer relative inline-flex h-5 w-9 shrink-0 rounded-round bg-line2 p-0.5 transition-colors',
        'after:absolute after:-inset-1.5 disabled:cursor-not-allowed disabled:opacity-50 aria-checked:bg-acc',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="size-4 rounded-round bg-knob shadow-knob transition-[margin] data-[state=checked]:ms-4" />
    </Primitive.Root>
  )
}
