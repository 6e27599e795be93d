import { IconButton } from '@renderer/components/ui/IconButton'
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { keepToastsAbove } from './keep-toasts-above'
import { useFocusAfter } from './use-focus-after'

interface SelectionDockProps {
  label: string
  /** How many are selected, in words. */
  count: string
  clearLabel: string
  onClear(): void
  /** What can be done with them. */
  children: ReactNode
}

/** Over the foot of a list while something in it is ticked. */
export function SelectionDock({ label, count, clearLabel, onClear, children }: SelectionDockProps) {
  useFocusAfter()
  return (
    <div
      ref={keepToastsAbove}
      role="toolbar"
      aria-label={label}
      className="absolute inset-x-0 bottom-5 z-dock mx-auto flex w-fit max-w-[calc(100%-24px)] animate-panel-in flex-wrap items-center gap-0.5 rounded-menu bg-pop px-2 py-1.5 shadow-pop [--from-y:8px]"
    >
      <span role="status" className="whitespace-nowrap px-2.5 font-strong tabular-nums">
        {count}
      </span>
      {children}
      <IconButton label={clearLabel} onClick={onClear}>
        <X />
      </IconButton>
    </div>
  )
}
