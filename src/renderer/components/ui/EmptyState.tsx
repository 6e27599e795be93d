import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn'
import { LogoBars } from './LogoBars'

interface EmptyStateProps extends Omit<ComponentProps<'div'>, 'title' | 'children'> {
  /** What is missing. */
  title: ReactNode
  /** What will bring it. */
  description?: ReactNode
  /** One soft button. */
  action?: ReactNode
  /** Lights the middle bar: nothing is here yet, as opposed to nothing fits. */
  accent?: boolean
}

export function EmptyState({ title, description, action, accent = false, className, ...props }: EmptyStateProps) {
  return (
    <div className={cn('flex flex-col items-center gap-1.5 px-5 py-7 text-center', className)} {...props}>
      <LogoBars size="lg" className={cn('mb-3 text-line2', accent && '*:nth-3:text-acc2')} />
      <h2 className="wrap-anywhere text-balance font-strong text-head">{title}</h2>
      {description && <p className="wrap-anywhere max-w-90 text-balance text-tx2">{description}</p>}
      {action && <div className="mt-3 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  )
}
