import type { ComponentProps } from 'react'
import { cn } from './cn'

/** Key names read left to right in every language; the element itself keeps the direction of its row. */
export function Kbd({ className, children, ...props }: ComponentProps<'kbd'>) {
  return (
    <kbd className={cn('whitespace-nowrap font-sans font-text text-note text-tx3', className)} {...props}>
      <bdi dir="ltr">{children}</bdi>
    </kbd>
  )
}
