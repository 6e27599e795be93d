import type { ReactNode } from 'react'

interface LiveWarningGroupProps {
  kind: 'sound' | 'tip' | 'alert'
  /** Names a tip. */
  label?: string
  /** Its banners stay in sight when the others are folded away. */
  urgent?: boolean
  children: ReactNode
}

/** Marks banners for the warning row's summary, without a box of its own. */
export function LiveWarningGroup({ kind, label, urgent = false, children }: LiveWarningGroupProps) {
  return (
    <div className="contents" data-warning-kind={kind} data-warning-label={label} data-urgent={urgent || undefined}>
      {children}
    </div>
  )
}
