import type { ReactNode } from 'react'
import { cn } from './cn'
import { Spinner } from './Spinner'

interface BusyLabelProps {
  busy: boolean
  children: ReactNode
  spinnerClassName?: string
}

/** While busy the label keeps its room, and its name for screen readers, under a spinner. */
export function BusyLabel({ busy, children, spinnerClassName }: BusyLabelProps) {
  if (!busy) return children
  return (
    <span className="relative inline-flex items-center gap-[inherit]">
      <span className="inline-flex items-center gap-[inherit] opacity-0">{children}</span>
      <span className="absolute inset-0 flex items-center justify-center">
        <Spinner className={cn('size-3.5', spinnerClassName)} />
      </span>
    </span>
  )
}
