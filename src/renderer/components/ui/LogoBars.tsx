/*
 * Draws a decorative row of bars, hidden from screen readers. `size` sets the box and the bar
 * width, and `state` decides whether the bars rest, move or shrink to dots.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn'

/**
 * Heights are percentages of the box: in a box of 20 px, 71 gives 14.2 px. They double as React
 * keys, so no two may be equal. A negative delay starts a bar partway through its movement.
 */
const BARS = [
  { height: 36, delay: 0 },
  { height: 71, delay: -0.3 },
  { height: 100, delay: -0.7 },
  { height: 64, delay: -0.5 },
  { height: 43, delay: -0.9 },
]

/**
 * `*:w-…` sets the bars' width from the parent. In `silent` their height follows from it, so `sm`
 * gives squares of 2.5 px.
 */
const SIZE_CLASSES = {
  sm: 'h-3.5 gap-0.5 *:w-[2.5px]',
  md: 'h-5 gap-[2.5px] *:w-0.75',
  lg: 'h-9.5 gap-1.25 *:w-1.25',
  xl: 'h-14 gap-1.5 *:w-1.75',
}

export type LogoSize = keyof typeof SIZE_CLASSES

interface LogoBarsProps extends ComponentProps<'span'> {
  /** 14, 20, 38 or 56 px high. */
  size?: LogoSize
  /** `talking` is for long waits, `silent` for something that has stopped. */
  state?: 'still' | 'talking' | 'silent'
}

/** The five bars of the logo, in the text colour. */
export function LogoBars({ size = 'sm', state = 'still', className, ...props }: LogoBarsProps) {
  // Reversing the row in right-to-left pages keeps the first bar at the left.
  return (
    <span
      aria-hidden
      className={cn(
        'inline-flex shrink-0 items-center rtl:flex-row-reverse',
        state === 'silent' ? 'text-line2' : 'text-acc2',
        SIZE_CLASSES[size],
        className,
      )}
      {...props}
    >
      {BARS.map(({ height, delay }) => (
        <span
          key={height}
          className={cn(
            'rounded-round bg-current',
            state === 'talking' && 'animate-talk',
            state === 'silent' && 'aspect-square',
          )}
          style={state === 'silent' ? undefined : { height: `${height}%`, animationDelay: `${delay}s` }}
        />
      ))}
    </span>
  )
}
