import type { ComponentProps } from 'react'
import { cn } from './cn'

/** A grey block in the shape of what is loading. It appears only after 200 ms. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div aria-hidden className={cn('h-3.5 animate-placeholder rounded-chip bg-fill', className)} {...props} />
}
