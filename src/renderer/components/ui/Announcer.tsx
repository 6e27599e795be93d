import type { Unsubscribe } from '@shared/events'
import { type ComponentProps, type ReactNode, useEffect, useState } from 'react'

interface AnnouncerProps<Change> extends Omit<ComponentProps<'p'>, 'children'> {
  /** Must stay the same function. */
  subscribe(tell: (change: Change) => void): Unsubscribe
  children(change: Change): ReactNode
}

/** Tells a screen reader of each change. It must be in the page before the first one. */
export function Announcer<Change>({ subscribe, children, ...props }: AnnouncerProps<Change>) {
  const [last, setLast] = useState<{ change: Change; count: number } | null>(null)
  useEffect(() => subscribe((change) => setLast((last) => ({ change, count: (last?.count ?? 0) + 1 }))), [subscribe])
  return (
    <p aria-live="polite" className="sr-only" {...props}>
      {/* A new element, so that the same words are read a second time. */}
      {last && <span key={last.count}>{children(last.change)}</span>}
    </p>
  )
}
