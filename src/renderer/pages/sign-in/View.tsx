import { isEscape } from '@renderer/lib/keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { type ReactNode, useId } from 'react'

interface ViewProps {
  /** Shown above the title. */
  mark?: ReactNode
  title: string
  lead: ReactNode
  /** The way back. */
  onEscape?: () => void
  children: ReactNode
}

/** One state of the page. All share the same position and header. */
export function View({ mark, title, lead, onEscape, children }: ViewProps) {
  const titleId = useId()
  useWindowEvent('keydown', (event) => isEscape(event) && !event.defaultPrevented && onEscape?.())
  return (
    <section aria-labelledby={titleId} className="flex animate-fade-in flex-col @6xl/page:gap-4 gap-3">
      {mark}
      <header className="wrap-anywhere mb-2">
        <h1 id={titleId} className="text-balance font-strong text-title">
          {title}
        </h1>
        <p className="mt-1 text-pretty text-tx2">{lead}</p>
      </header>
      {children}
    </section>
  )
}
