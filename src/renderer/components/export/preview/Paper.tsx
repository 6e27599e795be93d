import { cn } from '@renderer/components/ui/cn'
import { useLayoutEffect, useRef } from 'react'

interface PaperProps {
  /** Built by us, with everything from outside escaped. */
  html: string
  className?: string
}

/** Shows a document as its reader will see it: on white, and untouched by the styles of our pages. */
export function Paper({ html, className }: PaperProps) {
  const holder = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = holder.current
    if (element) (element.shadowRoot ?? element.attachShadow({ mode: 'open' })).innerHTML = html
  }, [html])
  return (
    <div
      ref={holder}
      style={{ background: '#fff', colorScheme: 'light' }}
      className={cn('rounded-row p-10 shadow-pop', className)}
    />
  )
}
