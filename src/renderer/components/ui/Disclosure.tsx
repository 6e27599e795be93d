/*
 * Draws a title line with an arrow that shows or hides the content below it. The remaining props
 * go to the `Collapsible`, so a caller can control the open state there.
 */
import { ChevronRight } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from './Collapsible'
import { cn } from './cn'

interface DisclosureProps extends Omit<ComponentProps<typeof Collapsible>, 'title'> {
  title: ReactNode
  /** Of what it opens. */
  className?: string
}

/** A quiet line that opens what few people look for. */
export function Disclosure({ title, className, children, ...props }: DisclosureProps) {
  // The arrow turns a quarter clockwise to point down when open. In right-to-left text it is
  // mirrored only while closed, since a mirrored arrow would turn to point up.
  return (
    <Collapsible {...props}>
      <CollapsibleTrigger className="group flex items-center gap-2 rounded-mark text-small text-tx2 hover:text-tx">
        <ChevronRight
          aria-hidden
          className="size-3.5 transition-transform group-data-[state=open]:rotate-90 rtl:group-data-[state=closed]:-scale-x-100"
        />
        {title}
      </CollapsibleTrigger>
      <CollapsibleContent className={cn('ps-5.5 pt-3', className)}>{children}</CollapsibleContent>
    </Collapsible>
  )
}
