/*
 * Draws a small pill for a short word or number, coloured by its variant. Its height is fixed and
 * its text never wraps or shrinks, so long text widens the pill instead of breaking. Digits share
 * one width.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn'

const VARIANT_CLASSES = {
  default: 'bg-acc text-onacc',
  secondary: 'bg-fill text-tx2',
  destructive: 'bg-badbg text-bad',
  outline: 'text-tx2 inset-ring inset-ring-line2',
  success: 'bg-ct-emerald text-ok',
  warning: 'bg-warnbg text-warn',
}

interface BadgeProps extends ComponentProps<'span'> {
  variant?: keyof typeof VARIANT_CLASSES
}

export function Badge({ variant = 'default', className, ...props }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-5 shrink-0 items-center gap-1 whitespace-nowrap rounded-round px-1.75 font-strong text-note tabular-nums',
        VARIANT_CLASSES[variant],
        className,
      )}
      {...props}
    />
  )
}
