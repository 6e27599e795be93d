import type { ComponentProps } from 'react'
import { cn } from './cn'

/** A column of the full height, in the page's colour. */
export function PageContainer({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex h-full min-h-0 flex-col bg-bg', className)} {...props} />
}

/** The part of a page that scrolls, inside the page's edge. Container queries measure it. */
export function PageLayout({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div className={cn('@container relative min-h-0 flex-1 overflow-y-auto px-gutter pb-8', className)} {...props} />
  )
}
