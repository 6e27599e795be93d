/*
 * Styles Radix tabs as a row of underlined labels that wraps when space is short. A mouse press is
 * left to the browser, whose focus event then makes Radix select the tab.
 */
import { Tabs as Primitive } from 'radix-ui'
import type { ComponentProps, MouseEvent } from 'react'
import { cn } from './cn'

export const Tabs = Primitive.Root
export const TabsContent = Primitive.Content

export function TabsList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return <Primitive.List className={cn('flex flex-wrap gap-x-6', className)} {...props} />
}

/** Radix would focus the tab by script, which shows the keyboard's ring. The browser's own focus selects it as well. */
function leaveFocusToBrowser(event: MouseEvent): void {
  // Other buttons and Ctrl-click still reach Radix, which keeps them from focusing the tab. So
  // does a press on the tab that already has the focus, since no new focus event would follow to
  // select it.
  const isPlainClick = event.button === 0 && !event.ctrlKey
  if (isPlainClick && event.currentTarget !== document.activeElement) event.stopPropagation()
}

export function TabsTrigger({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      onMouseDownCapture={leaveFocusToBrowser}
      className={cn(
        'relative inline-flex h-10 items-center gap-1.75 whitespace-nowrap rounded-mark font-label text-tx2 transition-colors',
        'after:absolute after:inset-x-0 after:bottom-0 after:h-0.5 after:rounded-round aria-selected:after:bg-acc2',
        'hover:text-tx disabled:pointer-events-none disabled:opacity-50 aria-selected:text-tx',
        className,
      )}
      {...props}
    />
  )
}
